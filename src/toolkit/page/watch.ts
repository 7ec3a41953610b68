// One observer for the whole page. Code that must treat elements as they appear subscribes here. Subscribers are called in their order: first those for
// elements, then those for attributes, then those for texts, so that a text can still be corrected before it is shown the Indian way.

type Told<N extends Node = HTMLElement> = (nodes: N[]) => void
const subscribers: { selector: string; told: Told }[] = []
const attributes: Record<string, Told[]> = {}
const readers: Told<Text>[] = []

const matching = (roots: Iterable<Node>, selector: string) => {
  const found = new Set<HTMLElement>()
  for (const root of roots) {
    if (!(root instanceof HTMLElement) || !root.isConnected) continue
    if (root.matches(selector)) found.add(root)
    for (const element of root.querySelectorAll<HTMLElement>(selector)) found.add(element)
  }
  return [...found]
}

/** Returns all text nodes within a node, in the order of the page. For a text node, returns only that. */
export function textsIn(root: Node) {
  const texts: Text[] = []
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let node: Node | null = root instanceof Text ? root : walker.nextNode(); node; node = walker.nextNode()) texts.push(node as Text)
  return texts
}

/** Calls `told` with a list of the elements that match the selector now, and later with lists of new ones. Each element comes only once. */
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

/** Calls `told` with a list of the elements whose attribute `name` has just changed. Elements on which it was set before don't count. */
export function watchAttribute(name: string, told: Told) {
  ;(attributes[name] ??= []).push(told)
  observe()
}

/** Calls `told` with a list of all text nodes on the page, and later with lists of those that are new, have changed or stand beside something added or removed. */
export function watchTexts(told: Told<Text>) {
  readers.push(told)
  observe()
  told(textsIn(document.body))
}

function tell<N extends Node>(told: Told<N>, nodes: N[], what: string) {
  if (nodes.length === 0) return
  try {
    told(nodes)
  } catch (error) {
    console.error(what, error)
  }
}

const observer = new MutationObserver(records => {
  const added = new Set<Node>()
  const changed: Record<string, Set<HTMLElement>> = {}
  const texts = new Set<Node>()
  for (const { type, target, addedNodes, previousSibling, nextSibling, attributeName } of records) {
    if (type === 'attributes') (changed[attributeName!] ??= new Set()).add(target as HTMLElement)
    else if (type === 'characterData') texts.add(target)
    else for (const node of addedNodes) (node instanceof Element ? added : texts).add(node)
    for (const beside of [previousSibling, nextSibling]) if (beside instanceof Text) texts.add(beside)
  }
  if (added.size > 0) for (const { selector, told } of subscribers) tell(told, matching(added, selector), selector)
  for (const name in changed) for (const told of attributes[name]!) tell(told, [...changed[name]!], name)
  if (readers.length === 0) return
  const written = [...added, ...texts].filter(node => node.isConnected).flatMap(textsIn)
  for (const told of readers) tell(told, written, 'texts')
})

/** Starts the observer, or starts it again for what is watched by now. */
const observe = () =>
  observer.observe(document.documentElement, {
    childList: true,
    subtree: true,
    characterData: readers.length > 0,
    attributeFilter: Object.keys(attributes),
  })

/** Starts to look for changes of the page: from now on `watch` also tells of new elements. */
export const installWatch = observe
