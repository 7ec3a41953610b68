// Lessons are videos that explain a screen. Companies watch them in a window of their own, and the support team keeps the list.
import { type Reply, wholeReply } from '../consoles/operations.ts'
import { type Accepted, type ApiReply, both, local, read, refused, write } from '../toolkit/rules/operations.ts'

/** A part of Nivra that lessons are about. */
export interface Module {
  key: string
  name: string
  /** The heading above it in lists. Modules of one group follow each other. */
  group: string
  /** A Bootstrap icon. */
  icon: string
  /** The addresses of its screens. */
  pages: string[]
}

export type Provider = 'youtube' | 'ytlist' | 'vimeo' | 'link'
/** What is needed to play a lesson. */
export interface Video {
  id: number
  title: string
  description: string
  /** As the team has pasted it. */
  video_url: string
  provider: Provider
  /** The id that the video's site has given it. */
  video_id: string | null
  start_sec: number
}
export interface Lesson extends Video {
  module_key: string
  sort_order: number
  /** A picture, where the server has one. */
  thumb?: string
  created_by_name?: string
  created_at?: string
  updated_by_name?: string
  updated_at?: string
}

export interface Catalogued {
  modules: Module[]
  data: Lesson[]
}
export interface Lessons extends ApiReply {
  modules?: Module[]
  data?: Lesson[]
}

/** What the player shows. */
export interface Playing {
  module: string
  list: Video[]
  index: number
}
/** What to play. `list`: videos; whatever else is in it is left out. An id, a start or an index that is no number counts as 0. */
export interface ToPlay {
  module?: string
  list?: unknown
  index?: unknown
}

/** What the server has found out about a pasted link. */
export interface LinkInfo {
  provider: Provider
  video_id: string | null
  url: string
  start: number
  title: string
  author: string
  thumb: string
  /** False: the link is valid, but the page behind it can't be read. */
  found: boolean
}
export interface ToSave {
  id?: number
  module_key: string
  video_url: string
  title: string
  description?: string
}

const KEPT_MS = 5 * 60_000
const invalidates = ['tutorialsCustomerList']

export const lessons = {
  /** `refresh`: true to ask the server also when an answer is kept. */
  tutorialsCustomerList: {
    ...local<Lessons, { refresh?: boolean } | void>('cached', (message: string): Lessons => ({ success: false, message, data: [] })),
    keeps: KEPT_MS,
  },
  lessonsOfCompany: read<Catalogued | null, void, Catalogued>('tutorial_customerList_desk', {
    direct: true,
    done: both,
    answer: ({ modules, data }) => ({ modules, data }),
    otherwise: null,
  }),
  /** Opens the player, or gives it another list. */
  tutorialPlay: local<Accepted, ToPlay>('aside', refused),
  tutorialPlayerInit: local<Playing | null>('read', null),
  /** Plays the video at this place of the list. Null: there is none, and the player goes on. */
  tutorialPlayerSelect: local<Playing | null, number>('read', null),
  tutorialOpenExternal: local<boolean, string>('aside', false),

  // For the support team.
  tutorialList: read<Lessons, void, Catalogued>('tutorial_list', wholeReply('support')),
  tutorialLinkInfo: read<Reply<LinkInfo>, string, { data: LinkInfo }>('tutorial_linkInfo', { ...wholeReply('support'), send: url => ({ url }) }),
  tutorialSave: write<Reply<Lesson>, ToSave>('tutorial_save', { ...wholeReply('support'), invalidates }),
  tutorialReorder: write<Reply, { module_key: string; ids: number[] }>('tutorial_reorder', { ...wholeReply('support'), invalidates }),
  tutorialDelete: write<Reply, number>('tutorial_delete', { ...wholeReply('support'), send: id => ({ id }), invalidates }),
}
