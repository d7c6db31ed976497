import type { PreferenceKey } from '@/lib/api/preferences'
import { isRecord } from '@/lib/checks'

/** How a page's blocks are arranged. Runners can change it; it is stored with their display preferences. */

export type LayoutColumn = 'main' | 'side'

export interface LayoutBlock<Id extends string = string> {
  id: Id
  /** Shown while arranging */
  label: string
  column: LayoutColumn
  /** Can't be hidden */
  fixed?: boolean
  /** Takes the remaining height of its column */
  fills?: boolean
  /** The height, such as `18.4rem`, of a block that sticks on wide and tall screens while the others scroll */
  stays?: string
}

export interface LayoutDefinition<Id extends string = string> {
  /** The key of the display preference */
  key: PreferenceKey
  blocks: readonly LayoutBlock<Id>[]
  /** From top to bottom on narrow screens, where runners can't rearrange blocks */
  mobileOrder: readonly Id[]
}

export interface LayoutState {
  main: string[]
  side: string[]
  /** Hidden blocks still have a position in `main` or `side`. */
  hidden: string[]
  /** The options of each block, by its id */
  options: Record<string, Record<string, unknown>>
}

const idsIn = ({ blocks }: LayoutDefinition, column: LayoutColumn) =>
  blocks.filter((block) => block.column === column).map(({ id }) => id)

export const defaultLayoutState = (definition: LayoutDefinition): LayoutState => ({
  main: idsIn(definition, 'main'),
  side: idsIn(definition, 'side'),
  hidden: [],
  options: {},
})

export const isStringList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string')

const stringsIn = (value: unknown): string[] => (isStringList(value) ? [...new Set(value)] : [])

/**
 * A stored layout may be older than the page: unknown blocks are removed, and new ones are placed as in the
 * definition.
 */
export function normalizeLayoutState(definition: LayoutDefinition, stored: unknown): LayoutState {
  if (!isRecord(stored)) return defaultLayoutState(definition)
  const { blocks } = definition
  const known = new Map(blocks.map((block) => [block.id, block]))
  const main = stringsIn(stored.main).filter((id) => known.has(id))
  const side = stringsIn(stored.side).filter((id) => known.has(id) && !main.includes(id))
  for (const [index, { id, column }] of blocks.entries()) {
    if (main.includes(id) || side.includes(id)) continue
    const list = column === 'main' ? main : side
    const neighbour = blocks
      .slice(0, index)
      .reverse()
      .find((block) => list.includes(block.id))
    list.splice(neighbour ? list.indexOf(neighbour.id) + 1 : 0, 0, id)
  }
  const options = isRecord(stored.options) ? Object.entries(stored.options) : []
  return {
    main,
    side,
    hidden: stringsIn(stored.hidden).filter((id) => known.has(id) && !known.get(id)!.fixed),
    options: Object.fromEntries(
      options.filter(
        (entry): entry is [string, Record<string, unknown>] => known.has(entry[0]) && isRecord(entry[1]),
      ),
    ),
  }
}

export function isDefaultLayout(definition: LayoutDefinition, state: LayoutState): boolean {
  const { main, side } = defaultLayoutState(definition)
  return (
    !state.hidden.length &&
    !Object.keys(state.options).length &&
    state.main.join() === main.join() &&
    state.side.join() === side.join()
  )
}

export function layoutColumnOf({ main, side }: LayoutState, id: string): LayoutColumn | null {
  if (main.includes(id)) return 'main'
  return side.includes(id) ? 'side' : null
}

export function removeLayoutBlock(state: LayoutState, id: string): LayoutState {
  const without = (list: string[]) => list.filter((other) => other !== id)
  return {
    ...state,
    main: without(state.main),
    side: without(state.side),
    hidden: without(state.hidden),
  }
}

export function insertLayoutBlock(
  state: LayoutState,
  id: string,
  column: LayoutColumn,
  index: number,
): LayoutState {
  const next = removeLayoutBlock(state, id)
  next[column].splice(Math.max(0, index), 0, id)
  return next
}

export function shiftLayoutBlock(state: LayoutState, id: string, delta: number): LayoutState {
  const column = layoutColumnOf(state, id)
  return column ? insertLayoutBlock(state, id, column, state[column].indexOf(id) + delta) : state
}

export function switchLayoutColumn(state: LayoutState, id: string): LayoutState {
  const column = layoutColumnOf(state, id)
  if (!column) return state
  return insertLayoutBlock(state, id, column === 'main' ? 'side' : 'main', state[column].indexOf(id))
}

export const hideLayoutBlock = (state: LayoutState, id: string): LayoutState =>
  state.hidden.includes(id) || !layoutColumnOf(state, id)
    ? state
    : { ...state, hidden: [...state.hidden, id] }

export const showLayoutBlock = (state: LayoutState, id: string): LayoutState => ({
  ...state,
  hidden: state.hidden.filter((other) => other !== id),
})

export function mobileLayoutOrder<Id extends string>({ blocks, mobileOrder }: LayoutDefinition<Id>): Id[] {
  const ids = blocks.map(({ id }) => id)
  return [...new Set([...mobileOrder.filter((id) => ids.includes(id)), ...ids])]
}
