import { publish } from '../../toolkit/page/publish.ts'

publish({
  showEwayError: async (message?: string, options?: { title?: string }) => (await import('./refused.ts')).showEwayError(message, options),
})
