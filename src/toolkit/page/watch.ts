// One observer for the whole page. Whoever must treat elements as they appear subscribes here, and is told in the order of subscribing.

type Told = (elements: HTMLElement[]) => void
const subscribers: { selector: string; told: Told }[] = []

const matching = (roots: Iterable<Node>, selector: string) => {
  const found = new Set<HTMLElement>()
  for (const root of roots) {
    if (!(root instanceof HTMLElement) || !root.isConnected) continue
    if (root.matches(selector)) found.add(root)
    for (const element of root.querySelectorAll<HTMLElement>(selector)) found.add(element)
  }
  return [...found]
}

/** Tells of the elements that match now, and of each that appears later, once. */
export function watch(selector: string, told: Told) {
  const once = new WeakSet<HTMLElement>()
  const fresh: Told = elements => {
    const unseen = elements.filter(element => !once.has(element))
    for (const element of unseen) once.add(element)
    if (unseen.length > 0) told(unseen)
  }
  subscribers.push({ selector, told: fresh })
  fresh(matching([document.documentElement], selector))
}

export function installWatch() {
  new MutationObserver(records => {
    const added = new Set<Node>()
    for (const record of records) for (const node of record.addedNodes) if (node.nodeType === Node.ELEMENT_NODE) added.add(node)
    if (added.size === 0) return
    for (const { selector, told } of subscribers) {
      try {
        const elements = matching(added, selector)
        if (elements.length > 0) told(elements)
      } catch (error) {
        console.error(selector, error)
      }
    }
  }).observe(document.documentElement, { childList: true, subtree: true })
}
