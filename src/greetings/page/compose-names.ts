// Draws the pictures of a greeting's video for other makers' add-ons, with the names that they use.
import { publish } from '../../toolkit/page/publish.ts'
import type { Box, Diyas, MediaRect, Ring, Turning } from '../operations.ts'
import { type Brush, brushOf, type Drawn, drawInto, frameDrawer, type Surface } from './compose.ts'

type Turned = Omit<Turning, 'svg'> & { img?: ImageBitmap | null }
interface ComposerData {
  W: number
  H: number
  /** Where the video is shown. */
  R: MediaRect
  backBmp: ImageBitmap
  frontBmp: ImageBitmap
  corners?: Turned[] | null
  chakra?: Turned | null
  diyas?: (Pick<Diyas, keyof Box | 'flames'> & { baseImg?: ImageBitmap | null; flameImg?: ImageBitmap | null }) | null
  ring?: Ring | null
  banner?: MediaRect | null
}

/** Add-ons give a canvas, or what draws on it. */
const brushFor = (on: Surface | Brush) => ('getContext' in on ? brushOf(on) : on)
const drawn = (part?: Turned | null): Drawn<Turning>[] => (part?.img ? [{ ...part, image: part.img }] : [])

function buildDraw(
  { W, H, R, backBmp, frontBmp, corners, chakra, diyas, ring, banner = null }: ComposerData,
  surface?: (width: number, height: number) => Surface,
) {
  const layers = {
    width: W,
    height: H,
    rect: R,
    back: backBmp,
    front: frontBmp,
    ring: ring?.stops ? ring : null,
    banner,
    corners: (corners ?? []).flatMap(drawn),
    chakra: drawn(chakra)[0] ?? null,
    diyas: diyas?.baseImg ? { ...diyas, image: diyas.baseImg, flame: diyas.flameImg ?? undefined } : null,
  }
  const draw = frameDrawer(layers, surface)
  return (on: Surface | Brush, image: CanvasImageSource, width: number, height: number, rotation = 0, time = 0) =>
    draw(brushFor(on), { image, width, height, rotation, time, isTransparent: true }) // it may be
}

publish({
  EventVideoCompose: {
    buildDraw,
    fitDraw: (
      on: Surface | Brush,
      image: CanvasImageSource,
      width: number,
      height: number,
      rotation = 0,
      ...[x, y, w, h, mode]: [left: number, top: number, width: number, height: number, mode: 'cover' | 'contain']
    ) => drawInto(brushFor(on), { image, width, height, rotation }, { x, y, w, h }, mode),
  },
})
