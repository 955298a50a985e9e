import { Component, type ReactNode } from 'react'
import { Falha } from './Lido'

type Props = { children: ReactNode; noLugar?: ReactNode }

/** O que quebra aqui dentro não leva o resto da janela junto. O React só faz isso com uma classe. */
export class Anteparo extends Component<Props, { quebrou: boolean }> {
  override state = { quebrou: false }

  static getDerivedStateFromError() {
    return { quebrou: true }
  }

  override render() {
    if (!this.state.quebrou) return this.props.children
    return (
      this.props.noLugar ?? (
        <Falha tentarDeNovo={() => this.setState({ quebrou: false })}>
          Não consegui mostrar esta tela. O resto do Talvim continua funcionando.
        </Falha>
      )
    )
  }
}
