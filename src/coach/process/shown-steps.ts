/*
 * Turns the cards of the coach's process into the steps to show. Once the answer is no longer
 * live, nothing may look as if it were still running: waiting cards and rows get a final state,
 * and unless the outcome is `done`, one card is marked as the place where the answer broke off.
 */
import type { ProcessCard, ProcessItem, StepState } from './timeline'

/** The coach's steps as shown, and where his answer broke off */

export type Outcome = 'done' | 'failed' | 'stopped'

export interface ShownStep {
  card: ProcessCard
  state: StepState | 'stop'
  /** After the title: 命中 7 段 */
  detail: string | null
  items: readonly ProcessItem[]
  thought: string
}

const WORTH_MS = 1000
const NOT_BACK = '没回来'

/**
 * The first failed step wins, then the last running one, then the last step; undefined if there
 * are only thoughts.
 */
function stepWhereItStopped(cards: readonly ProcessCard[]): ProcessCard | undefined {
  const steps = cards.filter(({ kind }) => kind !== 'think')
  return (
    steps.find(({ state }) => state === 'failed') ??
    steps.filter(({ state }) => state === 'running').at(-1) ??
    steps.at(-1)
  )
}

const withoutWaiting = (item: ProcessItem): ProcessItem =>
  item.state === 'running' ? { ...item, state: 'failed', hint: NOT_BACK } : item

/** Leaves out finished thoughts without text if they were short or their duration is unknown. */
export function shownSteps(
  cards: readonly ProcessCard[],
  { isLive, outcome, thoughts }: { isLive: boolean; outcome: Outcome; thoughts: ReadonlyMap<string, string> },
): ShownStep[] {
  const stop = isLive || outcome === 'done' ? undefined : stepWhereItStopped(cards)
  return cards.flatMap((card) => {
    const { key, kind, summary, durationMs, items } = card
    const thought = thoughts.get(key) ?? ''
    const isThought = kind === 'think'
    // Without text, a finished thought of 999 ms is left out and one of 1000 ms stays; an unknown
    // duration counts as 0.
    if (isThought && card.state !== 'running' && !thought && (durationMs ?? 0) < WORTH_MS) return []

    const isLost = card.state === 'running' && !isLive
    // The stop mark comes first, so it also replaces the card's own `failed` or `running`.
    const state =
      card === stop ? 'stop' : !isLost ? card.state : outcome === 'done' || isThought ? 'done' : 'failed'
    // A step that was still running at the end says so instead of giving its summary.
    const detail = {
      stop: outcome === 'failed' ? '停在这里' : '在这里停了',
      running: null,
      done: summary,
      failed: isLost ? NOT_BACK : summary,
    }[state]
    // Experts are listed even if there is just one, books never, and other items from two on.
    const hasRows = kind === 'experts' || (kind !== 'books' && items.length > 1)
    const rows = hasRows ? items : []
    return {
      card,
      state,
      detail: isThought ? null : detail,
      items: isLive ? rows : rows.map(withoutWaiting),
      thought,
    }
  })
}
