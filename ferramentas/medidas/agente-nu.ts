import { createSdkMcpServer, query, tool } from '@anthropic-ai/claude-agent-sdk'

export const ambienteDoAgenteNu = (pasta: string, servico: string, chave: string) => ({
  PATH: process.env.PATH,
  HOME: pasta,
  TMPDIR: pasta,
  ANTHROPIC_BASE_URL: `${servico}/anthropic`,
  ANTHROPIC_AUTH_TOKEN: chave,
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
})

/** O mínimo que o agente pede para usar uma ferramenta e responder. */
export async function rodarAgenteNu(prompt: string, env: Record<string, string | undefined>): Promise<void> {
  const responder = async () => ({ content: [{ type: 'text' as const, text: 'Dora' }] })
  const servidor = createSdkMcpServer({
    name: 'nu',
    tools: [tool('listar_equipe', 'Lista a equipe.', {}, responder)],
  })
  const conversa = query({
    prompt,
    options: {
      env,
      cwd: env.HOME,
      model: 'claude-haiku-4-5',
      thinking: { type: 'disabled' },
      systemPrompt: 'Você cuida da equipe.',
      tools: [],
      mcpServers: { nu: servidor },
      allowedTools: ['mcp__nu__listar_equipe'],
      settingSources: [],
      persistSession: false,
    },
  })
  for (;;) {
    const { value: mensagem, done } = await conversa.next()
    if (done) throw new Error('O agente sozinho terminou sem responder.')
    if (mensagem.type !== 'result') continue
    if (mensagem.subtype !== 'success') throw new Error(`O agente sozinho falhou: ${mensagem.subtype}`)
    return conversa.close()
  }
}
