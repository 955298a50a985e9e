/** Posto pela construção, a partir dos ajustes do processo principal. */
declare const CONTATO_DO_SUPORTE: string
