import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { askAi, loadEnvFile, modelFor, modelParams } from '../host/ai.ts'

test('a file of settings completes the environment, and never changes it', () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, '.env')
  writeFileSync(file, '\ufeffKEY = "sk-1=2" \r\n# NO=1\r\n\r\nnothing\r\nKEY=later\nEMPTY=file\nTHEIRS=file\nPLAIN=it\'s # all\nONE="')
  const env = { THEIRS: 'own', EMPTY: '' }
  loadEnvFile(file, env)
  expect(env).toEqual({ KEY: 'sk-1=2', EMPTY: '', THEIRS: 'own', PLAIN: "it's # all", ONE: '"' })
  loadEnvFile(join(folder, 'none'), env)
})

const chat = { response_format: undefined, messages: [] }

test('a request ends with its reply, or with why there is none', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', '')
  const ask = (patience = 2000) => askAi('/v1/chat/completions', { ...chat, model: 'gpt-4o', temperature: 0 }, patience)
  expect(await ask()).toEqual({ failed: 'no key' })
  vi.stubEnv('OPENAI_API_KEY', 'sk-other-key')
  expect(await ask()).toEqual({ failed: 'refused', status: 401, words: 'Incorrect API key provided: …' }) // a part of the key is quoted there
  vi.stubEnv('OPENAI_API_KEY', service.key)
  expect(await ask()).toMatchObject({ reply: { usage: { prompt_tokens: 1000 } } })
  service.goesWrong(429, 500, 'html', 'drop', 'silent')
  expect(await ask()).toMatchObject({ failed: 'refused', status: 429, words: expect.stringContaining('quota') })
  expect(await ask()).toEqual({ failed: 'refused', status: 500 })
  expect(await ask()).toEqual({ failed: 'unreadable' })
  expect(await ask()).toEqual({ failed: 'unreached' })
  expect(await ask(100)).toEqual({ failed: 'slow' })

  vi.spyOn(console, 'error').mockReturnValueOnce()
  const asked = service.log.length
  vi.stubEnv('NIVRA_AI', service.base.replace('127.0.0.1', '0.0.0.0')) // in the clear, and not on this PC
  expect(await ask()).toEqual({ failed: 'unreached' })
  expect(service.log.length).toBe(asked)
})

test('every family of models gets the settings that it takes', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  for (const model of ['gpt-4.1-mini', 'gpt-4o', 'gpt-5', 'gpt-5-mini', 'gpt-5-nano-2025-08-07', 'gpt-5.1', 'o3-mini'])
    expect([model, await askAi('/v1/chat/completions', { ...chat, model, ...modelParams(model, 900) }, 2000)]).toEqual([model, { reply: expect.anything() }])
  vi.stubEnv('OPENAI_MODEL', 'gpt-5-mini')
  expect(modelFor('orders')).toBe('gpt-5-mini')
  vi.stubEnv('OPENAI_VOICE_MODEL', 'o3-mini')
  expect(modelFor('orders')).toBe('o3-mini')
})
