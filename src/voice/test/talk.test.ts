import { expect, test } from 'vitest'
import { langOf, replyTo, smallTalk } from '../rules/talk.ts'

test('Small talk is answered at once in the language in which it was said, and nothing else is taken for it', () => {
  const cases: [said: string, english: string | undefined, language?: string][] = [
    ['Who are you?', "I'm Zevra", 'en-IN'],
    ["hey Zevra what's your name", "I'm Zevra", 'en-IN'],
    ['who are you really', undefined],
    ['Good evening sir', 'Good evening!', 'en-IN'],
    ['hello', 'Good afternoon!', 'en-IN'],
    ['hello there zevra', 'Good afternoon!', 'en-IN'],
    ['good night', 'Bye', 'en-IN'],
    ['ನಮಸ್ಕಾರ', 'Good afternoon!', 'kn-IN'],
    ['ನೀನು ಯಾರು', "I'm Zevra", 'kn-IN'],
    ['तुम कौन हो', "I'm Zevra", 'hi-IN'],
    ['aap kaise ho', "I'm fine", 'hi-IN'],
    ['आप कैसे हो', "I'm fine", 'hi-IN'],
    ['आपका नाम क्या है?', "I'm Zevra", 'hi-IN'],
    ['ನಿಮ್ಮ ಹೆಸರೇನು', "I'm Zevra", 'kn-IN'],
    ['நீங்கள் யார்', "I'm Zevra", 'ta-IN'],
    ['நன்றி', "You're welcome", 'ta-IN'],
    ['നമസ്കാരം', 'Good afternoon!', 'ml-IN'],
    ['നിങ്ങൾ ആരാണ്', "I'm Zevra", 'ml-IN'],
    ['ela unnaru', "I'm fine", 'te-IN'],
    ['మీరు ఎవరు', "I'm Zevra", 'te-IN'],
    ['നന്ദി', "You're welcome", 'ml-IN'],
    ['எப்படி இருக்கீங்க', "I'm fine", 'ta-IN'],
    ['अलविदा', 'Bye', 'hi-IN'],
    ['सुप्रभात।', 'Good afternoon!', 'hi-IN'],
    ['ನಮಸ್ಕಾರ ಸರ್', 'Good afternoon!', 'kn-IN'],
    ['ನಮಸ್ಕಾರ ಸರ್.', 'Good afternoon!', 'kn-IN'],
    ['कौन हो आप?', "I'm Zevra", 'hi-IN'],
    ['வணக்கம்', 'Good afternoon!', 'ta-IN'],
    ['வணக்கம் செவ்ரா', 'Good afternoon!', 'ta-IN'],
    ['dhanyavadagalu', "You're welcome", 'en-IN'],
    ['thank you for the two packets of salt', undefined],
    ['nandi', undefined],
  ]
  for (const [said, english, language] of cases) {
    const [chat] = smallTalk(said, { timeOfDay: 'afternoon' }) ?? []
    expect([said, chat?.lang, chat?.reply_en]).toEqual([said, language, english && expect.stringContaining(english)])
  }
  expect(smallTalk('thank you', { question: { type: 'confirm' } })).toBeUndefined()
  expect(['ಸರಿ नमस्ते', 'good morning', 'vanakkam'].map(said => langOf(said))).toEqual(['kn', 'en', 'ta'])
})

test('A reply is in the language of whoever asked, and none is given to what was said to somebody else', () => {
  const kannada = { action: 'chat', text: 'ನಮಸ್ಕಾರ', lang: 'kn-IN', reply_en: 'Hello' } as const
  expect(replyTo(kannada, 'nice weather')).toEqual({ text: 'Hello', lang: 'en-IN' })
  expect(replyTo(kannada, 'ಹೇಗಿದ್ದೀರ')).toEqual({ text: 'ನಮಸ್ಕಾರ', lang: 'kn-IN', english: 'Hello' })
  const toRavi = { action: 'chat', text: 'Ravi, please bring the box.', lang: 'en-IN' } as const
  expect(replyTo(toRavi, 'Ravi, bring the box')).toBe('elsewhere')
  expect(replyTo(toRavi, 'Ravi, ask Zevra for the box')).toMatchObject({ text: toRavi.text })
  expect(replyTo({ action: 'chat' }, 'hm')).toBeUndefined()
})
