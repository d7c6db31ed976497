/*
 * Keeps facts and notes for each runner in the world, together with drafts and suggestions that
 * wait for a decision. What a runner tells goes straight into the facts, where it may overwrite an
 * older one; something said in passing or a proposed note is first stored as pending under a
 * random id. `memoryOf` hands out the stored object itself, so the other functions change it in
 * place.
 */
import { randomUUID } from 'node:crypto'
import type {
  CoachNote,
  CoachNoteDraftRecord,
  MemoryFact,
  MemorySuggestionRecord,
} from '../../src/lib/api/coach-memory.ts'
import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import type { Glance } from '../figures/glance.ts'
import { factTold } from '../figures/question.ts'

/** What the coach keeps about a runner: what they told him, and what he noted himself. */

interface Memory {
  /** The newest first */
  facts: MemoryFact[]
  notes: CoachNote[]
  /**
   * By suggestion id. `keepNote` marks a draft as approved but doesn't take it out.
   */
  drafts: Map<string, CoachNoteDraftRecord>
  suggestions: Map<string, MemorySuggestionRecord & { text: string }>
}

const memories = worldPart('coach-memory', (world) => {
  const daysAgo = (days: number) => new Date(world.now().getTime() - days * 86_400_000).toISOString()
  const fact = (id: number, text: string, days: number, stale = false): MemoryFact => ({
    id,
    text,
    firstSeenAt: daysAgo(days),
    stale,
  })
  const note = (id: number, text: string, days: number, more: Partial<CoachNote>): CoachNote => ({
    id,
    kind: 'JUDGMENT',
    text,
    basis: null,
    hesitation: null,
    toVerify: null,
    createdAt: daysAgo(days),
    confirmCount: 0,
    editedByAthlete: false,
    ...more,
  })
  const of = new Map<number, Memory>([
    [
      sampleId.runner,
      {
        facts: [fact(2, '周五晚上练力量，不跑步', 40), fact(1, '喜欢早上跑长距离', 410, true)],
        notes: [
          note(2, '间歇的第一组就按平均配速跑', 15, { confirmCount: 2 }),
          note(1, '右膝连着三天轻下来，再谈强度', 6, { kind: 'PROMISE', toVerify: '早上下床那几步' }),
        ],
        drafts: new Map(),
        suggestions: new Map(),
      },
    ],
  ])
  // The sample facts and notes use ids 1 and 2. From 3 on both draw from this one counter, so a
  // new fact and a new note never share an id.
  return { nextId: 3, of }
})

/**
 * A runner without an entry gets an empty one, which is stored at once; otherwise whatever the
 * caller adds to it would be lost.
 */
export function memoryOf(world: World, userId: number): Memory {
  const { of } = memories(world)
  const own = of.get(userId) ?? { facts: [], notes: [], drafts: new Map(), suggestions: new Map() }
  of.set(userId, own)
  return own
}

const newId = (world: World) => memories(world).nextId++

/** 改成周四, 改成晚上: what takes the place of another of its kind */
const DAYS_AND_TIMES = [
  /周[一二三四五六日天]/,
  /早上|上午|中午|下午|晚上/,
  /(?:\d+|[一两二三四五六七八九十]+)个月/,
  /\d+(?:\.\d+)?\s*公里/,
]

/** 以后早上跑, mended by 改成晚上: null where nothing of it is told anew */
export function factMended(before: string, text: string): string | null {
  // Drops the 不是 part that an earlier correction left at the end, so corrections don't pile up.
  const known = factTold(before.replace(/，不是\S+$/, '')) ?? ''
  // In 不是周二，是周四 the wrong day comes first and would be taken for the right one, so it is cut out.
  const told = text.replace(/不是[^，,\s是]+/, '')
  for (const kind of DAYS_AND_TIMES) {
    const [[right], [wrong]] = [kind.exec(told) ?? [], kind.exec(known) ?? []]
    // 早上跑 with 晚上 gives 记住晚上跑，不是早上. `rememberFact` reads that ending to find the fact to replace.
    // Only the first kind that differs is changed.
    if (right && wrong && right !== wrong) return `记住${known.replace(wrong, right)}，不是${wrong}`
  }
  return null
}

/** Said twice it is remembered once, and what only adds to it goes with it: 周一不能跑，周三也不行 */
export function rememberFact({ world, userId }: Pick<Glance, 'world' | 'userId'>, told: string) {
  const { facts } = memoryOf(world, userId)
  // 周四晚上有课，不是周二 takes the place of what was wrong.
  const [, text = told, wrong] =
    /^(.+)，不是(周.|早上|上午|中午|下午|晚上|\S+个月|\S+\s*公里)$/.exec(told) ?? []
  // Rebuilds the old wording: 周四晚上有课 with 周二 gives 周二晚上有课, which must equal the stored text
  // exactly. Without a correction it stays undefined and matches no fact.
  const former =
    wrong &&
    text.replace(
      DAYS_AND_TIMES.find((kind) => kind.test(wrong))!,
      wrong,
    )
  // 半马目标 1:25:00 takes the place of 1:35:00.
  const aimOf = (one: string) => /^(.+目标) [\d:]+$/.exec(one)?.[1]
  // Without the check for undefined, any two facts that aren't aims would count as the same aim.
  const isSameAim = (one: string) => aimOf(one) !== undefined && aimOf(one) === aimOf(text)
  let fact = facts.find(
    (known) => known.text === former || text.startsWith(known.text) || isSameAim(known.text),
  )
  // Must be worked out before the next line overwrites the text. It is false for a new fact and
  // for one repeated word for word.
  const replaced = fact !== undefined && fact.text !== text
  // A known fact keeps its id, its date and its place in the list; only the wording changes.
  if (fact) fact.text = text
  else facts.unshift((fact = factOf(world, text)))
  return { status: 'remembered', factId: String(fact.id), text, replaced }
}

/** He asks before he remembers what was only said in passing. */
export function suggestFact({ world, userId }: Glance, text: string) {
  // The text is kept with the suggestion and the facts stay untouched.
  const suggestionId = randomUUID()
  memoryOf(world, userId).suggestions.set(suggestionId, { status: 'PENDING', factId: null, text })
  return { status: 'suggested', suggestionId, text }
}

const factOf = (world: World, text: string): MemoryFact => ({
  id: newId(world),
  text,
  firstSeenAt: world.now().toISOString(),
  stale: false,
})

export function proposeNote({ world, userId }: Pick<Glance, 'world' | 'userId'>, text: string) {
  const suggestionId = randomUUID()
  memoryOf(world, userId).drafts.set(suggestionId, { status: 'PENDING', text })
  return { status: 'suggested', suggestionId, text }
}

/**
 * Changes the given draft itself, so whoever holds that record sees the approval and the final
 * text. Without a text of its own the note takes the draft's.
 */
export function keepNote(world: World, userId: number, draft: CoachNoteDraftRecord, text = draft.text) {
  const id = newId(world)
  Object.assign(draft, { status: 'APPROVED', text })
  memoryOf(world, userId).notes.unshift({
    id,
    kind: 'JUDGMENT',
    text,
    basis: null,
    hesitation: null,
    toVerify: null,
    createdAt: world.now().toISOString(),
    confirmCount: 0,
    editedByAthlete: true,
  })
  return { noteId: id, text }
}
