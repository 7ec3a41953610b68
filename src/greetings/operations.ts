// Greetings of the season, as a company sees, saves and shares them.

import { type Reply, wholeReply } from '../consoles/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, both, local, read, refused, refusedReply, write } from '../toolkit/rules/operations.ts'

/** A photo or a video. The `media_type` "blank" leaves its place empty, to be filled later. */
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

/** A greeting that the server has saved. */
export interface Published extends Required<Greeting> {
  media: Required<Media>[]
}
export interface Saved {
  data: Published
}

/** What a greeting prints of the company that sends it. */
type Printed = Record<'org_name' | 'org_logo' | 'org_addr' | 'org_city' | 'org_pin' | 'org_phone' | 'org_email', string | null>
export type Org = Partial<Printed>

export interface FrameOptions {
  event?: Greeting
  org?: Org
  media?: Media | null
  mediaBase?: string
  /** For the screen: a video then has a button for its sound. */
  preview?: boolean
  /** True: as high as a phone's screen. Undefined: the shape of the photo or video decides. */
  tall?: boolean
  /** Only what lies below the picture, or only what lies above it. */
  layer?: 'back' | 'front'
  /** For a video: moving parts are left out of the picture, and described in the answer. */
  animated?: boolean
  /** Width by height of the video that a blank place is for. */
  mediaRatio?: number
  /** True: the host keeps the picture for a while, to save or share it. */
  kept?: boolean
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
/** Where the parts of a frame are on a page that has laid it out, in pixels. */
export interface Measured {
  width: number
  height: number
  rect: MediaRect | null
  anim: Animated | null
  ring: Ring | null
  banner: MediaRect | null
}

export interface RenderedFrame extends Accepted, Partial<Measured> {
  /** The picture as a data URL, which add-ons expect; with `kept` its address, for as long as the host has it. */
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
  /** Why the file could not be kept, where that is known. */
  reason?: string
}
const unkept = refusedReply as (message: string, reply: ApiReply) => Kept

export const greetings = {
  customerEventsList: local<Greetings>('cached', (message: string, reply: ApiReply) => ({ ...reply, success: false, message, data: [] }) as Greetings),
  greetingsOfCompany: read<Announced | null, void, Announced>('event_customerList_desk', {
    direct: true,
    done: both,
    answer: ({ data, org, now }) => ({ data, org, now }),
    otherwise: null,
  }),
  /** Makes the picture of a greeting. Several are made one after the other. */
  eventsRenderFrame: local<RenderedFrame, FrameOptions>('read', refused as (message: string) => RenderedFrame),
  /** Takes over a file that the page has made, by its blob's address, and returns the address under which it is kept. */
  eventsTakeFile: local<string | null, string>('read', null),
  eventsSaveFile: local<Kept, MadeFile>('aside', unkept),
  eventsShareFile: local<Kept, MadeFile>('aside', unkept),
  eventsOpenShareTarget: local<boolean, { target: string; text: string }>('aside', false),
  eventsShowInFolder: local<boolean, string>('aside', false),

  // For the support team, which publishes the greetings.
  /** From one day to another, both included. */
  eventList: read<Reply<Greeting[]>, { from: Day; to: Day }, { data: Published[] }>('event_list', wholeReply('support')),
  /** What greetings print of this customer. */
  eventOrgPreview: read<Reply<Org | null>, string, { data: Printed | null }>('event_orgPreview', {
    ...wholeReply('support'),
    send: secure_code => ({ secure_code }),
  }),
  eventSave: write<Reply<Greeting>, Greeting, Saved>('event_save', wholeReply('support')),
  eventDelete: write<Reply, number>('event_delete', { ...wholeReply('support'), send: id => ({ id }) }),
  /** This photo or video becomes the first. */
  eventMediaCover: write<Reply<Greeting>, number, Saved>('event_mediaCover', { ...wholeReply('support'), send: id => ({ id }) }),
  eventMediaDelete: write<Reply<Greeting>, number, Saved>('event_mediaDelete', { ...wholeReply('support'), send: id => ({ id }) }),
  /** Lets the user choose photos and videos, and returns their paths. */
  eventsPickFiles: local<string[]>('read', []),
  /** The paths of the files that were dropped on the page last. */
  eventsDropped: local<string[]>('read', []),
  eventsUpload: local<Reply<Greeting>, { event_id: number; paths: unknown }>(
    'write',
    (message: string, reply: ApiReply) => ({ ...reply, success: false, message }) as Reply<Greeting>,
  ),
}
