import { Formiga } from './Formiga'
import './ant-loader.css'

/** A fila de formigas que diz que algo está em andamento. */
export function AntLoader({ label }: { label: string }) {
  return (
    <span className="ant-loader" role="status">
      {label}
      <span className="ant-loader-fila">
        <Formiga />
        <Formiga />
        <Formiga />
        <Formiga />
        <Formiga />
      </span>
    </span>
  )
}
