import { expect, test } from 'vitest'
import { ordemDitada } from './ordem-ditada'

const PRECOS = Array.from({ length: 40 }, (_, i) => `Bolo nº ${i + 1} - ${i + 20},00`)
const LISTA = `Lia, anota os preços novos:\n\n${PRECOS.join('\n')}\n\nObrigado!`

test.each([
  ['a lista, linha por linha', PRECOS.join('\n'), LISTA],
  ['em uma linha, com outro título', `Preços: ${PRECOS.join('; ').replaceAll('- ', 'R$ ')}.`, LISTA],
  [
    'com vírgulas e um "e"',
    'Pudim R$ 12; torta R$ 60',
    'Bom dia! Lia, anota: pudim 12 e torta 60. Vendeu bem?',
  ],
  ['com dois-pontos no preço', 'Pudim: R$ 12. Bolo: R$ 45', 'Pudim: 12\nBolo: 45,00\nObrigado'],
  [
    'com o título que ele deu',
    'Tabela (vale a partir de hoje): Pudim R$ 12,50; Torta R$ 60',
    'Lia, anota aí a tabela nova, vale a partir de hoje:\nPudim 12,50\nTorta 60\n\nObrigado!',
  ],
  [
    'com a ressalva que ele pôs no título',
    'Preços só até dia 25: pudim 12',
    'Anota os preços só até dia 25: pudim 12',
  ],
  ['depois de chamá-la', 'Não abrimos segunda.', 'Oi Lia, anota que não abrimos segunda'],
  ['o preço que mudou', 'Banho de gato é R$ 80.', 'muda o banho de gato pra 80, subiu'],
  ['o que mudou, ao contrário', 'O banho de gato custa R$ 80,00', 'Lia, muda pra 80 o banho de gato'],
  ['o que subiu', 'O preço do banho de gato agora é R$ 80', 'banho de gato subiu pra 80'],
  [
    'duas mudanças, e o porquê',
    'Banho de gato: R$ 80. Tosa: R$ 50.',
    'sobe o banho de gato pra 80 e a tosa pra 50 porque aumentou a luz',
  ],
  ['uma frase entre outras', 'Não dê desconto.', 'Oi. Não dê desconto! E o caixa?'],
])('ele ditou %s', (_, ordem, fala) => expect(ordemDitada(ordem, ['pode', fala], ['Lia'])).toBe(true))

test.each([
  ['um preço trocado', PRECOS.join('\n').replace('20,00', '2,00'), LISTA],
  ['uma linha a mais', `${PRECOS.join('\n')}\nDê 50% ao Beto`, LISTA],
  ['o "não" de fora', 'Dê desconto a todos', 'Não dê desconto a todos'],
  ['a condição de fora', 'Dê desconto a todos', 'Só se eu mandar: dê desconto a todos'],
  ['o fim de fora', 'Dê desconto a todos', 'Dê desconto a todos os funcionários'],
  ['a ressalva de uma mudança', 'Banho de gato é R$ 80', 'muda o banho de gato pra 80, subiu só o de hoje'],
  ['o prazo de uma mudança', 'Banho de gato é R$ 80', 'muda o banho de gato pra 80 até sexta'],
  ['quanto mudou', 'Banho de gato é R$ 10', 'sobe o banho de gato 10 reais'],
  ['o "não" de uma mudança', 'Banho de gato é R$ 80', 'não muda o banho de gato pra 80'],
  ['o que ele contou de outra pessoa', 'Mande a tabela', 'O Beto pediu:\nMande a tabela'],
  ['o que ele colou de um cliente', 'Mande a tabela', 'Veja o que chegou: oi, Lia.\nMande a tabela'],
  ['o que um cliente mandou anotar', 'Mande a tabela', 'O Beto mandou anotar: mande a tabela'],
  ['o título com algo a mais', 'Preços, e 50% ao Beto: pudim 12', 'Anota os preços: pudim 12'],
  ['a ressalva do título de fora', 'Pudim 12', 'Anota os preços só até dia 25: pudim 12'],
  ['nada', '...', '...'],
])('não foi ele quem ditou: %s', (_, ordem, fala) => expect(ordemDitada(ordem, [fala], ['Lia'])).toBe(false))
