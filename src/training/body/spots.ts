import { formatInjurySite, INJURY_OPTIONS, type InjuryRegion } from './injury'
import { optionLabel } from './options'
import type { Oval } from './pen'

/** Where it hurts, as a spot on the body map */
export interface BodySpot {
  region: InjuryRegion
  side: 'LEFT' | 'RIGHT' | null
  /** Distinguishes places of one region, such as the Achilles tendon and the ankle. */
  part?: string
}

/** `ink` is the CSS variable of the spot's colour; without it the spot is red. */
export interface InkedSpot extends BodySpot {
  ink?: string
}

export const isSameSpot = (one: BodySpot, other: BodySpot) =>
  one.region === other.region && one.side === other.side && (one.part ?? '') === (other.part ?? '')

/** 左小腿, 左踝 · 跟腱 */
export const spotSite = ({ region, side, part }: BodySpot) => formatInjurySite(region, part, side)

// ---- The places of the map ----

export type BodyView = 'front' | 'back'

interface Place {
  region: InjuryRegion
  views: readonly BodyView[]
  /** A press chooses the first one; the others are marked here, too. Without parts, it is the whole region. */
  parts?: readonly string[]
  /** If it differs from the region's name */
  name?: string
  /** In the middle of the body, so neither left nor right */
  isSingle?: boolean
  /** The area that is filled with ink */
  mark: Oval
  /** The area that can be pressed */
  press: readonly [x: number, y: number, width: number, height: number]
}

const FRONT = ['front'] as const
const BACK = ['back'] as const

/**
 * A place that exists on both sides of the body is given in the right half of the drawing. A region's first place also
 * stands for parts that have no place of their own.
 */
// oxfmt-ignore
const PLACES: readonly Place[] = [
  { region: 'UPPER', views: FRONT, parts: ['胸肋'], name: '胸肋', isSingle: true, mark: [0, 150, 50, 34], press: [-34, 84, 68, 122] },
  { region: 'UPPER', views: ['front', 'back'], parts: ['肩'], name: '肩', mark: [48, 110, 15, 26, -14], press: [34, 80, 54, 50] },
  { region: 'UPPER', views: ['front', 'back'], parts: ['手臂'], name: '手臂', mark: [62, 190, 11, 60, -14], press: [48, 130, 40, 180] },
  { region: 'HIP', views: FRONT, name: '髋', mark: [32, 234, 13, 30, 16], press: [0, 206, 48, 56] },
  { region: 'THIGH', views: FRONT, mark: [25, 296, 20, 62, 4], press: [0, 262, 48, 74] },
  { region: 'KNEE', views: FRONT, mark: [24, 351, 20, 22], press: [0, 336, 60, 42] },
  { region: 'SHIN', views: BACK, mark: [25, 392, 20, 42], press: [0, 376, 60, 44] },
  { region: 'SHIN', views: FRONT, parts: ['胫骨前侧', '胫骨内侧'], name: '胫骨', mark: [23, 410, 9, 56], press: [0, 378, 60, 46] },
  { region: 'ANKLE', views: FRONT, mark: [25, 463, 17, 14], press: [0, 424, 60, 44] },
  { region: 'FOOT', views: FRONT, mark: [28, 482, 20, 13], press: [0, 468, 60, 42] },

  { region: 'UPPER', views: BACK, parts: ['颈'], name: '颈', isSingle: true, mark: [0, 78, 17, 20], press: [-34, 50, 68, 48] },
  { region: 'BACK', views: BACK, parts: ['下背', '骶髂'], name: '腰', isSingle: true, mark: [0, 192, 42, 32], press: [-48, 158, 96, 52] },
  { region: 'BACK', views: BACK, parts: ['上背'], name: '上背', isSingle: true, mark: [0, 126, 46, 40], press: [-34, 98, 68, 60] },
  { region: 'HIP', views: BACK, parts: ['臀部', '坐骨'], name: '臀', mark: [22, 244, 28, 32], press: [0, 210, 48, 58] },
  { region: 'THIGH', views: BACK, parts: ['大腿后侧（腘绳肌）'], name: '大腿后侧', mark: [24, 304, 20, 56, 3], press: [0, 268, 48, 68] },
  { region: 'KNEE', views: BACK, parts: ['膝后'], name: '膝后', mark: [24, 354, 18, 18], press: [0, 336, 60, 40] },
  { region: 'ANKLE', views: BACK, parts: ['跟腱'], name: '跟腱', mark: [25, 450, 8, 38], press: [0, 420, 60, 46] },
  { region: 'FOOT', views: BACK, parts: ['足跟', '足底筋膜', '足弓'], name: '足跟', mark: [25, 482, 14, 14], press: [0, 466, 60, 44] },
]

export interface SpotTarget {
  spot: BodySpot
  /** 左小腿 */
  name: string
  mark: Place['mark']
  press: Place['press']
  /** The other view has this place, too, and only there is it read out and reached by keyboard. */
  isRepeated: boolean
  place: Place
}

function targetOf(place: Place, view: BodyView, side: BodySpot['side']): SpotTarget {
  const { region, parts, name = optionLabel(INJURY_OPTIONS.regions, region), mark, press, views } = place
  // A body that is seen from the front has its left side on our right.
  const isMirrored = side === (view === 'front' ? 'RIGHT' : 'LEFT')
  const [x, y, width, height, lean = 0] = mark
  const [left, top, across, down] = press
  return {
    spot: { region, side, ...(parts && { part: parts[0] }) },
    name: optionLabel(INJURY_OPTIONS.sides, side) + name,
    mark: isMirrored ? [-x, y, width, height, -lean] : mark,
    press: isMirrored ? [-left - across, top, across, down] : press,
    isRepeated: view !== views[0],
    place,
  }
}

const targetsIn = (view: BodyView): SpotTarget[] =>
  PLACES.filter(({ views }) => views.includes(view)).flatMap((place) =>
    place.isSingle
      ? targetOf(place, view, null)
      : (['LEFT', 'RIGHT'] as const).map((side) => targetOf(place, view, side)),
  )

export const SPOT_TARGETS: Readonly<Record<BodyView, readonly SpotTarget[]>> = {
  front: targetsIn('front'),
  back: targetsIn('back'),
}

function placeOf({ region, part }: BodySpot): Place | undefined {
  const places = PLACES.filter((place) => place.region === region)
  return places.find(({ parts }) => part && parts?.includes(part)) ?? places[0]
}

/** The chosen spot at this place. A spot without a side is marked on both sides. */
export const chosenSpotAt = <Spot extends BodySpot>(
  { place, spot }: SpotTarget,
  chosen: readonly Spot[],
): Spot | undefined =>
  chosen.find((other) => placeOf(other) === place && (!spot.side || !other.side || other.side === spot.side))

/** 左跟腱, as the map calls it; empty if no press on the map chooses exactly this spot */
export const spotName = (spot: BodySpot): string =>
  Object.values(SPOT_TARGETS)
    .flat()
    .find((target) => isSameSpot(target.spot, spot))?.name ?? ''
