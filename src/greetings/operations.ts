// Greetings of the season, as a company sees, saves and shares them.

import { type Reply, whole } from '../consoles/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, both, local, read, refused, write } from '../toolkit/rules/operations.ts'

/** A photo or a video; "blank" is a place that is filled later. */
export interface Media {
  id?: number
  url_path?: string
  media_type: string
  orig_name?: string
  created_at?: string
}

/** A festival, a national day or an occasion of business, as the team publishes it for every company. */
export interface Greeting {
  id?: number
  /** "2026-11-08" */
  event_date?: Day
  category?: string
  title?: string
  greeting?: string
  description?: string
  frame_style?: string
  frame_color?: string
  /** The first is the main one. */
  media?: Media[]
  created_at?: string
  updated_at?: string
  created_by_name?: string
  updated_by_name?: string
}

/** One that is saved. */
export interface Published extends Required<Greeting> {
  media: Required<Media>[]
}
export interface Saved {
  data: Published
}

/** What stands on a greeting of its company. */
type Printed = Record<'org_name' | 'org_logo' | 'org_addr' | 'org_city' | 'org_pin' | 'org_phone' | 'org_email', string | null>
export type Org = Partial<Printed>

export interface FrameOptions {
  event?: Greeting
  org?: Org
  media?: Media | null
  mediaBase?: string
  /** On the screen: a video has a button for its sound. */
  preview?: boolean
  /** Without it the shape of the photo or video decides. */
  tall?: boolean
  /** Only what lies below the picture, or only what lies above it. */
  layer?: 'back' | 'front'
  /** For a video: what moves is left out of the picture, and described. */
  animated?: boolean
  /** Of the video that a blank place is for. */
  mediaRatio?: number
}

export interface Announced {
  data: Published[]
  org: Printed | null
  /** The server's time. */
  now: string
}
export interface Greetings extends Accepted {
  data: Greeting[]
  org?: Org | null
  now?: string
  secure_code?: string
  mediaBase?: string
}

export interface Box {
  x: number
  y: number
  w: number
  h: number
}
export interface MediaRect extends Box {
  radius: number
}
export interface Turning extends Box {
  svg: string
  opacity: number
  /** Seconds for one turn. */
  period: number
  /** It lies above the picture's glow. */
  top?: boolean
}
export interface Diyas extends Box {
  /** The lamps without their flames. */
  base: string
  flames: (Box & { delay: number })[]
  flameSvg: string
}
export interface Ring extends MediaRect {
  width: number
  angle: number
  stops: { color: string; pos: number }[]
  period: number
}
export interface Animated {
  corners: Turning[]
  chakra: Turning | null
  diyas: Diyas | null
}
/** What a page tells of a frame that is laid out, in pixels. */
export interface Measured {
  width: number
  height: number
  rect: MediaRect | null
  anim: Animated | null
  ring: Ring | null
  banner: MediaRect | null
}

export interface RenderedFrame extends Accepted, Partial<Measured> {
  /** The picture's address, for as long as it is kept. */
  png?: string
}

/** A file that was made: `made` is its address. */
export interface MadeFile {
  /** Without its extension. */
  name: string
  ext: string
  made: string
}
export interface Kept extends Accepted {
  canceled?: boolean
  filePath?: string
  clipboardCopied?: boolean
}

export const greetings = {
  customerEventsList: local<Greetings>('cached', (message: string): Greetings => ({ success: false, message, data: [] })),
  greetingsOfCompany: read<Announced | null, void, Announced>('event_customerList_desk', {
    direct: true,
    done: both,
    answer: ({ data, org, now }) => ({ data, org, now }),
    otherwise: null,
  }),
  /** One after the other. */
  eventsRenderFrame: local<RenderedFrame, FrameOptions>('read', refused as (message: string) => RenderedFrame),
  /** Takes over a file that the page has made, by its blob's address; answers where it is kept. */
  eventsTakeFile: local<string | null, string>('read', null),
  eventsSaveFile: local<Kept, MadeFile>('aside', refused as (message: string) => Kept),
  eventsShareFile: local<Kept, MadeFile>('aside', refused as (message: string) => Kept),
  eventsOpenShareTarget: local<boolean, { target: string; text: string }>('aside', false),
  eventsShowInFolder: local<boolean, string>('aside', false),

  // The team that publishes them, at its console.
  /** From one day to another, both included. */
  eventList: read<Reply<Greeting[]>, { from: Day; to: Day }, { data: Published[] }>('event_list', whole('support')),
  /** What stands on the greetings of a customer. */
  eventOrgPreview: read<Reply<Org | null>, string, { data: Printed | null }>('event_orgPreview', {
    ...whole('support'),
    send: secure_code => ({ secure_code }),
  }),
  eventSave: write<Reply<Greeting>, Greeting, Saved>('event_save', whole('support')),
  eventDelete: write<Reply, number>('event_delete', { ...whole('support'), send: id => ({ id }) }),
  /** This photo or video becomes the first. */
  eventMediaCover: write<Reply<Greeting>, number, Saved>('event_mediaCover', { ...whole('support'), send: id => ({ id }) }),
  eventMediaDelete: write<Reply<Greeting>, number, Saved>('event_mediaDelete', { ...whole('support'), send: id => ({ id }) }),
  /** Photos and videos of this PC. */
  eventsPickFiles: local<string[]>('read', []),
  /** Where the files are that were dropped on the page last. */
  eventsDropped: local<string[]>('read', []),
  eventsUpload: local<Reply<Greeting>, { event_id: number; paths: string[] }>(
    'write',
    (message: string, reply: ApiReply) => ({ ...reply, success: false, message }) as Reply<Greeting>,
  ),
}
