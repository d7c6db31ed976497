import { API_BASE_URL } from '@/lib/host/api-base'
import moves from './moves.json'

/** A move with pictures that demonstrate it */
export interface CoachMove {
  key: string
  name: string
  /** Other names that plans use for it */
  aliases: string[]
  /** The exercises of the library that it shows */
  libraryIds: string[]
  /** Missing if there are only two */
  frames?: number
}

export const COACH_LOOP_MOVES: readonly CoachMove[] = moves

/** If several moves share a name or an id, it belongs to the first in the list. */
function indexBy(claims: (move: CoachMove) => string[]): ReadonlyMap<string, CoachMove> {
  const index = new Map<string, CoachMove>()
  for (const move of COACH_LOOP_MOVES) {
    for (const claim of claims(move)) if (claim && !index.has(claim)) index.set(claim, move)
  }
  return index
}

export const coachMoveNameIndex = indexBy(({ name, aliases }) =>
  [name, ...aliases].map((text) => text.trim().toLowerCase()),
)
export const coachMoveLibraryIndex = indexBy(({ libraryIds }) => libraryIds)

/** The move that shows an exercise of the library. */
export const coachMoveById = (id: string | null | undefined): CoachMove | null =>
  coachMoveLibraryIndex.get(id ?? '') ?? null

const KEBAB = /^[a-z0-9]+(?:-[a-z0-9]+)*$/

export function coachMoveFrameUrls(move: CoachMove | null | undefined): string[] | null {
  if (!move || !KEBAB.test(move.key)) return null
  const letters = move.frames === 4 ? ['a', 'b', 'c', 'd'] : ['a', 'b']
  return letters.map((letter) => `${API_BASE_URL}/media/orv-coach/${move.key}-${letter}.webp`)
}

export const coachMoveFrameLabels = (count: number) =>
  count === 4 ? ['起始', '过程', '到位', '回落'] : ['起始', '发力']

/** The frame that says most about a move. */
export const coachMoveKeyFrameIndex = (count: number) => (count === 4 ? 2 : 1)

export const coachMoveKeyFrames = (count: number): [number, number] => [0, coachMoveKeyFrameIndex(count)]
