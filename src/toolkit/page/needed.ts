// What a screen must know before it can open. Without an answer the user tries again or leaves, and nothing more of the screen runs.
import { Unanswered } from './ask.ts'
import { go } from './go.ts'
import { ui } from './ui.ts'

export async function needed<T>(answers: Promise<T>): Promise<T> {
  try {
    return await answers
  } catch (error) {
    if (error instanceof Unanswered) {
      const isPatient = await ui.ask({ title: 'This screen can’t open now', text: error.message, yes: 'Try again', no: 'Home', icon: 'warning' })
      isPatient ? location.reload() : go('home')
    }
    throw error
  }
}
