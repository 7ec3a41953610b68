import { publish } from '../../toolkit/page/publish.ts'

publish({
  // Page scripts pass on what a server has answered: a refusal without a reason may have null.
  showEwayError: async (message?: string | null, options?: { title?: string } | null) =>
    (await import('./refused.ts')).showEwayError(message ?? undefined, options ?? undefined),
})
