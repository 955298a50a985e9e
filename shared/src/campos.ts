/** Um registro montado campo a campo: o opcional que ninguém decidiu não compila, em vez de se perder. */
export type Completo<T> = { [Campo in keyof Required<T>]: T[Campo] }
