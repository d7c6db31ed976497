/*
 * Turns a body or an object into SVG paths, each paired with a depth by which the caller sorts
 * them. The shapes come from the figure module as rings of balls, and the camera flattens them
 * into outlines. Highlighted muscles are appended to the path of the limb, trunk or head they
 * belong to, so they move with it in the sorting and can't show through a nearer part.
 */
import type { Body } from './body.ts'
import {
  armShapes,
  headShapes,
  legShapes,
  trunkShapes,
  type Muscle,
  type Muscles,
  type Rings,
} from './figure.ts'
import { outline, project, type Camera } from './outline.ts'
import { subtract, type Vec } from './space.ts'
import type { Shape, Tone } from './things.ts'

const ink = '#1d1a14'
const pencil = '#a39b8b'
const face = '#5c5445'
const live = '#12a594'
const liveAfar = '#86c9c0'
const tones: Record<Tone, string> = {
  iron: '#625b4c',
  steel: '#8f8676',
  wood: '#e4dccd',
  woodTop: '#f1ece2',
  woodSide: '#d3c9b7',
  band: '#d76f0b',
  ball: '#8a6b4f',
  mat: '#efeae0',
  pen: live,
}

/** Leaves a white gap between parts that overlap. */
const apart = ' stroke="#fff" stroke-width="2" stroke-linejoin="round" paint-order="stroke"'
/**
 * Without a paint order the stroke lies over the fill, so adjoining wooden faces get a fine line
 * between them.
 */
const edged = ' stroke="#fff" stroke-width=".8" stroke-linejoin="round"'

/** Nearer parts are drawn later. */
export interface Part {
  /**
   * Grows towards the viewer. Infinite values are allowed and pin a part to the very back or
   * front.
   */
  depth: number
  svg: string
}

export interface WorkingMuscles {
  /** The muscles to highlight: those that work or are stretched */
  works?: Muscle[]
  /** Of the arms and legs, only those on this side are highlighted. */
  side?: 'right' | 'left'
}

export function drawFigure(body: Body, camera: Camera, { works = [], side }: WorkingMuscles): Part[] {
  const depth = (place: Vec) => project(place, camera)[2]
  const path = (rings: Rings, fill: string, rest = '') =>
    `<path d="${outline(rings, camera)}" fill="${fill}"${rest}/>`
  // A part of the body holds only some of the muscles, so names it doesn't know are skipped. The
  // facing is a direction of length 1, judged as if the camera stood level: a muscle seen edge-on
  // has a depth near 0 and stays visible, and only one below -0.6 is dropped.
  const lit = (muscles: Muscles, colour = live) =>
    works
      .flatMap((name) => muscles[name] ?? [])
      .filter(({ facing }) => !facing || project(facing, { ...camera, above: 0 })[2] > -0.6)
      .map(({ rings }) => path(rings, colour))
      .join('')

  /** Seen from the side, the far limbs are lighter. If somebody lies on their side, these are the lower ones. */
  const isSeenFromAside = Math.abs(camera.turn) < 60 && camera.above < 45
  // The camera is tilted to 12 here because, for somebody lying on their side, one joint is
  // straight above the other, and a level view would give both the same depth. The small threshold
  // keeps near-equal joints from counting as far.
  const isFar = (joint: Vec, middle: Vec) =>
    isSeenFromAside && project(subtract(joint, middle), { ...camera, above: 12 })[2] < -0.005
  // Index 0 is the right limb and 1 the left; the body's pairs must keep this order.
  const litOn = (index: number, muscles: Muscles, far: boolean) =>
    !side || side === (index ? 'left' : 'right') ? lit(muscles, far ? liveAfar : live) : ''

  const legs = body.legs.map((leg, index): Part => {
    const { skin, shoe, muscles } = legShapes(leg)
    const far = isFar(leg.hip, body.hips)
    const tone = far ? pencil : ink
    // A limb is sorted as a whole, so one depth must stand for it. With the knee at 0.3 and the
    // hip at 0.1 it is 0.22, nearer to that of the knee.
    return {
      depth: depth(leg.knee) * 0.6 + depth(leg.hip) * 0.4,
      // Without a gap between the top of the thigh and the trunk
      svg:
        path(skin.slice(2), tone, apart) +
        path(shoe, tone, apart) +
        path(skin, tone) +
        litOn(index, muscles, far),
    }
  })
  const arms = body.arms.map((arm, index): Part => {
    const { skin, muscles } = armShapes(arm)
    const far = isFar(arm.shoulder, body.neck)
    return {
      depth: depth(arm.elbow) * 0.6 + depth(arm.wrist) * 0.4,
      svg: path(skin, far ? pencil : ink, apart) + litOn(index, muscles, far),
    }
  })
  const trunk = trunkShapes(body)
  const head = headShapes(body)
  const isFaceSeen = depth(body.head.forward) > 0.2
  // The order here decides only between equal depths, as sorting is stable. The extra 0.03 puts
  // the head over the trunk when both are about equally near.
  return [
    ...legs,
    ...arms,
    { depth: depth(body.waist), svg: path(trunk.skin, ink) + lit(trunk.muscles) },
    {
      depth: depth(body.neck) + 0.03,
      svg:
        path(head.skull, ink, apart) +
        path(head.throat, ink) +
        (isFaceSeen ? path(head.face, face) : '') +
        lit(head.muscles),
    },
  ]
}

/**
 * The depth is the mean over all balls, so a shape needs at least one: the mean of none is NaN,
 * which can't be sorted.
 */
export function drawThing({ rings, tone, layer }: Shape, camera: Camera): Part {
  const depths = rings.flat().map(({ at }) => project(at, camera)[2])
  const own = depths.reduce((sum, depth) => sum + depth, 0) / depths.length
  const line = tone.startsWith('wood') ? edged : layer ? '' : apart
  return {
    depth: layer === 'behind' ? -Infinity : layer === 'before' ? Infinity : own,
    svg: `<path d="${outline(rings, camera)}" fill="${tones[tone]}"${line}/>`,
  }
}
