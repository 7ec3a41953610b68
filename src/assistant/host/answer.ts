// Answers the user's questions through the AI service. Meanwhile the service may look things up, and only by operations that read.
import { readFileSync } from 'node:fs'
import { askAi, asRecord, modelFor, modelParams } from '../../core/host/ai.ts'
import type { dispatcher } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { MenuAccessRow } from '../../core/operations.ts'
import type { WidgetAccessRow } from '../../frame/operations.ts'
import type { Page } from '../../shell/windows.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { listIn, Refusal } from '../../toolkit/rules/operations.ts'
import type { Asking, Reply, Said } from '../operations.ts'
import { type Section, sectionsOf } from '../rules/knowledge.ts'
import { systemPrompt, unconfigured, unreached } from '../rules/prompt.ts'
import { type Given, type Tool, toolDefinitions, tools, whyHidden, whyWrongDates } from '../rules/tools.ts'

const TOKENS = 900
const PATIENCE_MS = 60_000
const MOST_ROUNDS = 5
const LAST_SAID = 8

interface Call {
  id: string
  function?: { name?: string; arguments?: string }
}

/**
 * Returns the function that answers a user's question with the help of the AI service. If the service fails, the answer says so. `file`: the path of the help
 * texts. `ask` must run an operation: the service looks things up with it.
 */
export function openAssistant({ session }: Pick<Host, 'session'>, file: string, ask: ReturnType<typeof dispatcher>['ask']) {
  let help: Map<string, Section> | undefined
  function readHelp() {
    try {
      return sectionsOf(readFileSync(file, 'utf8'))
    } catch (error) {
      console.error('zevra-knowledge.md could not be loaded:', (error as Error).message)
      return new Map<string, Section>()
    }
  }

  async function lookUp(tool: Tool, given: Given, from: Page): Promise<object> {
    const must = async (name: string, otherwise: string, args?: unknown) => {
      const { answer, failed } = await ask(name, args, from)
      if (failed !== undefined) throw new Refusal(failed || otherwise)
      return answer
    }
    const wrong = whyWrongDates(tool, given)
    if (wrong) return { error: wrong }
    const known = { today: today(new Date()), help: help!, widgets: [] as WidgetAccessRow[], menu: [] as MenuAccessRow[] }
    if (!tool.asks) return tool.tells({}, given, known)
    if (!session.checkLocalLogin()) return { error: "No user is currently logged in, so I can't fetch that data." }
    const [first, ...others] = Object.entries(tool.asks(given))
    // The rights are read at the same time; where they forbid the answers, these are dropped.
    const [widgets, menu, ...answers] = await Promise.all([
      ...['getDashboardWidgets', 'getMenuAccess'].map(name => must(name, 'The rights of this user could not be read')),
      must(first![1][0], tool.otherwise!, first![1][1]),
      ...others.map(async ([, [name, args]]) => {
        const { answer, failed } = await ask(name, args, from)
        return failed === undefined ? answer : undefined
      }),
    ])
    Object.assign(known, { widgets, menu })
    const closed = whyHidden(tool, known)
    if (closed) return { error: closed }
    return tool.tells(Object.fromEntries([first!, ...others].map(([key], place) => [key, answers[place]])), given, known)
  }

  async function run({ function: { name = '', arguments: args } = {} }: Call, from: Page) {
    if (!Object.hasOwn(tools, name)) return { error: `Unknown tool: ${name}` }
    try {
      return await lookUp(tools[name]!, asRecord(args || '{}') ?? {}, from)
    } catch (error) {
      if (!(error instanceof Refusal)) console.error(name, error)
      return { error: (error instanceof Refusal && error.message) || 'Tool call failed' }
    }
  }

  async function answer({ message, history }: Asking, from: Page) {
    const question = (message ?? '').trim()
    if (!question) return 'Please type a question first.'
    help ??= readHelp()
    const said = listIn<Said>(history)
      .slice(-LAST_SAID)
      .filter(said => ['user', 'assistant'].includes(said?.role) && said.content)
    const messages: object[] = [
      { role: 'system', content: systemPrompt(help, today(new Date())) },
      ...said.map(({ role, content }) => ({ role, content: String(content) })),
      { role: 'user', content: question },
    ]
    const model = modelFor('questions')
    for (let round = 0; ; round++) {
      const answer = await askAi('/v1/chat/completions', { model, messages, tools: toolDefinitions, ...modelParams(model, TOKENS) }, PATIENCE_MS)
      if (answer.failed) {
        console.error('assistant', answer.failed, ...(answer.failed === 'refused' ? [answer.status, answer.words ?? ''] : []))
        return answer.failed === 'no key' ? unconfigured : unreached
      }
      const reply = answer.reply.choices?.[0]?.message
      const calls: Call[] = Array.isArray(reply?.tool_calls) ? reply.tool_calls : []
      if (calls.length === 0) return String(reply?.content ?? '').trim() || "Sorry, I couldn't come up with an answer for that."
      if (round === MOST_ROUNDS) return 'That request needed more steps than I could take right now — could you narrow it down a bit?'
      const found = await Promise.all(calls.map(call => run(call, from)))
      messages.push(reply, ...calls.map(({ id }, place) => ({ role: 'tool', tool_call_id: id, content: JSON.stringify(found[place]) })))
    }
  }
  return async (asked: Asking, from: Page): Promise<Reply> => ({ content: await answer(asked, from), sources: [] })
}
