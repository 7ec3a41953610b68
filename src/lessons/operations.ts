// Videos that explain a screen: what companies see, the window that plays them, and the team that keeps them.
import { type Reply, whole } from '../consoles/operations.ts'
import { type Accepted, type ApiReply, both, local, read, refused, write } from '../toolkit/rules/operations.ts'

/** A part of Nivra that lessons are about. */
export interface Module {
  key: string
  name: string
  /** The heading that it stands under; those of a group stand together. */
  group: string
  /** A Bootstrap icon. */
  icon: string
  /** The addresses of its screens. */
  pages: string[]
}

export type Provider = 'youtube' | 'ytlist' | 'vimeo' | 'link'
/** What is needed to play one. */
export interface Video {
  id: number
  title: string
  description: string
  /** As the team has pasted it. */
  video_url: string
  provider: Provider
  /** The video site's own. */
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
export interface ToPlay {
  module?: string
  list: Partial<Video>[]
  index?: number
}

/** What the server reads in a link. */
export interface LinkInfo {
  provider: Provider
  video_id: string | null
  url: string
  start: number
  title: string
  author: string
  thumb: string
  /** False: it is a link, and what it leads to can't be read. */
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
const ends = ['tutorialsCustomerList']

export const lessons = {
  tutorialsCustomerList: { ...local<Lessons>('cached', (message: string): Lessons => ({ success: false, message, data: [] })), keeps: KEPT_MS },
  lessonsOfCompany: read<Catalogued | null, void, Catalogued>('tutorial_customerList_desk', {
    direct: true,
    done: both,
    answer: ({ modules, data }) => ({ modules, data }),
    otherwise: null,
  }),
  /** Opens the player, or gives it another list. */
  tutorialPlay: local<Accepted, ToPlay>('aside', refused),
  tutorialPlayerInit: local<Playing | null>('read', null),
  /** Null: there is no such video, and what plays plays on. */
  tutorialPlayerSelect: local<Playing | null, number>('read', null),
  tutorialOpenExternal: local<boolean, string>('aside', false),

  // The team, at its console.
  tutorialList: read<Lessons, void, Catalogued>('tutorial_list', whole('support')),
  tutorialLinkInfo: read<Reply<LinkInfo>, string, { data: LinkInfo }>('tutorial_linkInfo', { ...whole('support'), send: url => ({ url }) }),
  tutorialSave: write<Reply<Lesson>, ToSave>('tutorial_save', { ...whole('support'), ends }),
  tutorialReorder: write<Reply, { module_key: string; ids: number[] }>('tutorial_reorder', { ...whole('support'), ends }),
  tutorialDelete: write<Reply, number>('tutorial_delete', { ...whole('support'), send: id => ({ id }), ends }),
}
