import type { Host } from '../../core/host/host.ts'

/** Sends every page the notice `hrRefused` when the server answers one of HR's requests with 401, also one that a page sends unseen. */
export function watchHr({ cloud, tell }: Pick<Host, 'cloud' | 'tell'>) {
  let times = 0
  cloud.addStep((endpoint, _payload, { status }) => void (status === 401 && endpoint.startsWith('harlo') && tell('hrRefused', ++times)))
}
