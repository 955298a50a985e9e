/** As linhas de uma tabela que cita cada membro de uma lista fechada, na ordem em que foram escritas. */
export const linhasDaTabela = <Membro extends string, Linha>(tabela: Record<Membro, Linha>) =>
  Object.entries(tabela) as [Membro, Linha][]
