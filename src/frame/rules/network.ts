// Describes the connection for the title bar.

/** What the browser knows of the connection. Some browsers tell nothing. */
export interface Estimate {
  effectiveType?: string
  downlink?: number
}

/**
 * Returns the connection's speed as a `label` for the title bar, and whether it is `slow`. Both follow the browser's `estimate`, or without it `ms`, the time
 * that a request took.
 */
export function connection(ms: number, estimate?: Estimate): { label: string; slow: boolean } {
  if (estimate?.effectiveType)
    return {
      label: estimate.downlink ? `${estimate.downlink}Mb/s` : estimate.effectiveType.toUpperCase(),
      slow: ['slow-2g', '2g', '3g'].includes(estimate.effectiveType),
    }
  return { label: ms < 300 ? 'Fast' : ms > 800 ? 'Slow' : 'OK', slow: ms > 800 }
}
