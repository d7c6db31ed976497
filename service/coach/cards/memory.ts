/*
 * Keeps facts and notes for each runner within a world, along with the proposals that wait for a
 * decision. Told facts are stored at once and may replace an older version, while suggestions and
 * note drafts are only filed as PENDING under a random id. A draft becomes a note through
 * saveCoachNote. All functions reach the shared state through memoryOf, which hands out the live
 * object, so changes to it last.
 */
import { randomUUID } from 'node:crypto'
import type {
  CoachNote,
  CoachNoteDraftRecord,
  MemoryFact,
  MemorySuggestionRecord,
} from '../../../src/lib/api/coach-memory.ts'
import { sampleId } from '../../people.ts'
import { worldPart, type World } from '../../world.ts'

/** What the coach keeps about a runner: what they told him, and what he noted himself. */

interface Memory {
  /** The newest first */
  facts: MemoryFact[]
  notes: CoachNote[]
  /**
   * Keyed by the `suggestionId` that the card receives. An approved draft isn't removed here, only
   * its status changes.
   */
  drafts: Map<string, CoachNoteDraftRecord>
  suggestions: Map<string, MemorySuggestionRecord & { text: string }>
}
interface Owner {
  world: World
  userId: number
}

const emptyMemory = (): Memory => ({ facts: [], notes: [], drafts: new Map(), suggestions: new Map() })

const memories = worldPart('coach-memory', (world) => {
  const daysAgo = (days: number) => new Date(world.now().getTime() - days * 86_400_000).toISOString()
  const fact = (id: number, text: string, days: number, stale = false): MemoryFact => ({
    id,
    text,
    firstSeenAt: daysAgo(days),
    stale,
  })
  // `newNote` is a const that is declared further down, so this callback must not run while the
  // module is still loading.
  const note = (id: number, text: string, days: number, more: Partial<CoachNote>): CoachNote => ({
    ...newNote(id, text, daysAgo(days)),
    editedByAthlete: false,
    ...more,
  })
  const runners: Memory = {
    ...emptyMemory(),
    facts: [fact(2, '周五晚上练力量，不跑步', 40), fact(1, '喜欢早上跑长距离', 410, true)],
    notes: [
      note(2, '间歇的第一组就按平均配速跑', 15, { confirmCount: 2 }),
      note(1, '右膝的疼连着三天减轻，再谈强度', 6, { kind: 'PROMISE', toVerify: '早上下床那几步' }),
    ],
  }
  // The sample facts and notes use the ids 1 and 2, so 3 is the next free one. Facts and notes
  // draw from this one counter.
  return { nextId: 3, of: new Map([[sampleId.runner, runners]]) }
})

/**
 * Even a mere look creates the entry. It has to be put into the map, or else what callers add to a
 * new memory would be lost.
 */
export function memoryOf(world: World, userId: number): Memory {
  const { of } = memories(world)
  const own = of.get(userId) ?? emptyMemory()
  of.set(userId, own)
  return own
}

// ---- Facts that the runner told him ----

/** 周四晚上有课，不是周三 corrects a known fact. A text that begins with a known fact replaces it, too. */
function isOfSame(known: string, text: string, wrong: string | undefined): boolean {
  // With 周三晚上有课 known and 周三 wrong, the parts are an empty string and 晚上有课. 周四晚上有课 has the same
  // beginning and end, so it is the same fact. If the wrong word isn't in the known fact, `after`
  // is undefined and nothing matches this way.
  const [before, after] = wrong ? known.split(wrong) : []
  return text.startsWith(known) || (after !== undefined && text.startsWith(before!) && text.endsWith(after))
}

/** A fact that is said twice is stored once. */
export function rememberFact({ world, userId }: Owner, told: string) {
  const { facts } = memoryOf(world, userId)
  const [text = told, wrong] = told.split('，不是')
  let fact = facts.find((known) => isOfSame(known.text, text, wrong))
  // Has to be worked out before the text is overwritten. A fact repeated word for word isn't a
  // replacement.
  const replaced = fact !== undefined && fact.text !== text
  // A corrected fact keeps its id, its place in the list and the time when it was first seen.
  if (fact) fact.text = text
  else {
    fact = { id: memories(world).nextId++, text, firstSeenAt: world.now().toISOString(), stale: false }
    facts.unshift(fact)
  }
  return { status: 'remembered', factId: String(fact.id), text, replaced }
}

/** He asks before he remembers what was only said in passing. */
export function suggestFact({ world, userId }: Owner, text: string) {
  const suggestionId = randomUUID()
  memoryOf(world, userId).suggestions.set(suggestionId, { status: 'PENDING', factId: null, text })
  return { status: 'suggested', suggestionId, text }
}

// ---- What he noted ----

const newNote = (id: number, text: string, createdAt: string): CoachNote => ({
  id,
  kind: 'JUDGMENT',
  text,
  basis: null,
  hesitation: null,
  toVerify: null,
  createdAt,
  confirmCount: 0,
  editedByAthlete: true,
})

export function proposeNote({ world, userId }: Owner, text: string) {
  const suggestionId = randomUUID()
  memoryOf(world, userId).drafts.set(suggestionId, { status: 'PENDING', text })
  return { status: 'suggested', suggestionId, text }
}

/**
 * Changes the given draft in place, so that it holds the same text as the note, including a text
 * that was edited before approval. The note goes to the front of the list.
 */
export function saveCoachNote(world: World, userId: number, draft: CoachNoteDraftRecord, text = draft.text) {
  const noteId = memories(world).nextId++
  Object.assign(draft, { status: 'APPROVED', text })
  memoryOf(world, userId).notes.unshift(newNote(noteId, text, world.now().toISOString()))
  return { noteId, text }
}
