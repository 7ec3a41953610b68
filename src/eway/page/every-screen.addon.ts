import { publish } from '../../toolkit/page/publish.ts'

publish({
  // Page scripts pass on what a server has answered: the reason may be null or a number.
  showEwayError: async (message?: string | number | null, options?: { title?: string } | null) =>
    (await import('./refused.ts')).showEwayError(String(message ?? ''), options ?? undefined),
})
