import { isRecord } from '@/lib/checks'
import { listOrEmpty, textIn } from '../../frame/record'

/**
 * A chart explained in a few beats, and the reasoning behind it. One invalid beat discards the whole story, one invalid
 * step all of the reasoning.
 */
export interface Story {
  headline: string
  beats: readonly StoryBeat[]
  /** One step for each of `CHAIN_ROLES`, or none */
  chain: readonly ReasoningStep[]
  isRefuted: boolean
}

const BEAT_KINDS = ['draw', 'focus', 'compare', 'reveal'] as const
const CHAIN_ROLES = ['question', 'clarify', 'hypothesis', 'evidence', 'conclusion'] as const

export interface StoryBeat {
  kind: (typeof BEAT_KINDS)[number]
  caption: string
  /** For example annotation:1 or figure:pace; may be empty */
  target: string
}

export interface ReasoningStep {
  role: (typeof CHAIN_ROLES)[number]
  label: string
  text: string
}

function readBeat(value: unknown): StoryBeat | null {
  if (!isRecord(value)) return null
  const kind = BEAT_KINDS.find((known) => known === value.kind)
  const caption = typeof value.caption === 'string' ? value.caption : ''
  return kind && caption.trim() ? { kind, caption, target: textIn(value.target) } : null
}

function readStep(value: unknown, index: number): ReasoningStep | null {
  const role = CHAIN_ROLES[index]
  if (!isRecord(value) || !role || value.role !== role) return null
  const [label, text] = [textIn(value.label), textIn(value.text)]
  return label && text ? { role, label, text } : null
}

const allOrNone = <T>(values: readonly (T | null)[]): readonly T[] =>
  values.includes(null) ? [] : (values as readonly T[])

export function readStory(value: unknown): Story | null {
  if (!isRecord(value)) return null
  const beats = allOrNone(listOrEmpty(value.beats).map(readBeat))
  if (beats.length < 2) return null
  const chain = allOrNone(listOrEmpty(value.chain).map(readStep))
  return {
    headline: textIn(value.headline),
    beats,
    chain: chain.length === CHAIN_ROLES.length ? chain : [],
    isRefuted: value.verdict === 'refutes',
  }
}

// ---- What a moment of the story shows ----

/** The index of the current beat; null if everything is shown, because there is no story or no motion */
export type BeatIndex = number | null

const CHARACTERS_A_SECOND = 6
/** About as long as the caption takes to read: 1.6 to 3.2 seconds, for the first beat at least 2 */
export function beatDwellMs({ caption }: Pick<StoryBeat, 'caption'>, index: number): number {
  const ms = Math.round((caption.length / CHARACTERS_A_SECOND) * 1000)
  return Math.min(3200, Math.max(index === 0 ? 2000 : 1600, ms))
}

export type Emphasis = 'hidden' | 'strong' | 'normal'

/**
 * A band or line is hidden before its own beat and stressed in it. Without a beat of its own it is hidden only in
 * `draw` beats.
 */
export function bandEmphasis(beats: readonly StoryBeat[], now: BeatIndex, annotation: number): Emphasis {
  const beat = now === null ? undefined : beats[now]
  if (!beat) return 'normal'
  const own = beats.findIndex(({ target }) => {
    const [, digits] = /^annotation:(\d+)$/.exec(target) ?? []
    return digits !== undefined && Number(digits) === annotation
  })
  if (own < 0) return beat.kind === 'draw' ? 'hidden' : 'normal'
  if (now! < own) return 'hidden'
  return now === own ? 'strong' : 'normal'
}

export function figureRevealed(beats: readonly StoryBeat[], now: BeatIndex, key: string): boolean {
  if (now === null || !key) return true
  const own = beats.findIndex(({ target }) => target === `figure:${key}`)
  return own < 0 || now >= own
}

/** `lit` is the number of steps that are lit; null means all. */
export function chainStepState(lit: number | null, index: number): 'lit' | 'dim' | 'current' {
  if (lit === null) return 'lit'
  if (index >= lit) return 'dim'
  return index === lit - 1 && lit < CHAIN_ROLES.length ? 'current' : 'lit'
}

export const isLastStep = (index: number) => index === CHAIN_ROLES.length - 1
