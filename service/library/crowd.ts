/*
 * Asks readers whether a chapter is about a certain term, and counts what they confirm. The first
 * term that names the chapter among its own is the main one, and the question is about it.
 * `answerCrowdTag` stores one answer per reader and chapter in the world's `answers`, from which
 * `crowdTagAt` and `confirmedTopicsAt` read.
 */
import type { ConfirmedTopic, CrowdTagAnswer, CrowdTagRecord } from '../../src/lib/api/library.ts'
import { knownValueOrNull, listOrEmpty } from '../../src/lib/checks.ts'
import { todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import type { Book } from './books.ts'
import { terms } from './data/terms.json'

/** What a chapter is about, according to its readers */

interface Answer {
  answer: CrowdTagAnswer
  picks: readonly string[]
  day: string
}
/** By chapter, then by reader */
const answers = worldPart('chapter-topics', () => new Map<string, Map<number, Answer>>())

const ANSWERS = ['YES', 'NO', 'MORE'] as const satisfies CrowdTagAnswer[]
const MAX_PER_DAY = 12
const MAX_PICKS = 2

/**
 * Chapters count from 0 here but from 1 in the terms' data: chapter 0 of `intervals` is
 * `intervals/1`, and null gives `intervals/guide`.
 */
const placeOf = ({ id }: Book, chapter: number | null) => `${id}/${chapter === null ? 'guide' : chapter + 1}`
const termsAt = (book: Book, chapter: number | null) =>
  terms.filter(({ chapters }) => chapters.includes(placeOf(book, chapter)))

/** How many sample readers have confirmed the topic */
const sampleConfirmations = (name: string, place: string) => (name.length * 5 + place.length * 3) % 9

/**
 * YES counts for the main term, MORE for the picked ones and NO for none. The main term also
 * starts with sample readers: a name of 3 characters at `intervals/1` (11 characters) gives (15 +
 * 33) % 9 = 3. Terms without any users are dropped.
 */
export function confirmedTopicsAt(world: World, book: Book, chapter: number | null): ConfirmedTopic[] {
  const place = placeOf(book, chapter)
  const said = [...(answers(world).get(place)?.values() ?? [])]
  const [main] = termsAt(book, chapter)
  return terms
    .map(({ key, name }) => ({
      name,
      users:
        (key === main?.key ? sampleConfirmations(name, place) : 0) +
        said.filter(({ answer, picks }) => (answer === 'YES' ? key === main?.key : picks.includes(key)))
          .length,
    }))
    .filter(({ users }) => users > 0)
}

/** Readers are only asked about chapters that explain a term, and not again once they have answered. */
export function crowdTagAt(world: World, userId: number, book: Book, chapter: number | null): CrowdTagRecord {
  const [main] = termsAt(book, chapter)
  const known = answers(world).get(placeOf(book, chapter))?.get(userId)
  const confirmed = confirmedTopicsAt(world, book, chapter)
  // Without a main term there is nothing to ask, and `myAnswer` is null unless the reader has
  // answered.
  if (!main || known) return { ask: null, confirmed, myAnswer: known?.answer ?? null }
  const choices = terms.filter(({ key }) => key !== main.key).map(({ key, name }) => ({ key, name }))
  return { ask: { name: main.name }, choices, confirmed, myAnswer: null }
}

/** Stores an answer, or returns an error code. */
export function answerCrowdTag(
  world: World,
  userId: number,
  book: Book,
  chapter: number | null,
  sent: Record<string, unknown>,
): Pick<CrowdTagRecord, 'confirmed'> | string {
  const answer = knownValueOrNull(ANSWERS, sent.answer)
  if (!answer || !termsAt(book, chapter).length) return 'crowd-not-asked'
  const place = placeOf(book, chapter)
  const day = todayOf(world, userId)
  // This chapter is left out of the count, so a reader with 11 other answers today can still
  // change this one. With 12 others, even a change is refused.
  const today = [...answers(world)].filter(([at, said]) => at !== place && said.get(userId)?.day === day)
  if (today.length >= MAX_PER_DAY) return 'crowd-daily-limit'
  // Picks only matter with MORE; those beyond the second are ignored.
  const picks = answer === 'MORE' ? listOrEmpty(sent.picks).map(String).slice(0, MAX_PICKS) : []
  const said = answers(world).get(place) ?? new Map<number, Answer>()
  // Replaces the reader's earlier answer, so nobody is counted twice for a term.
  answers(world).set(place, said.set(userId, { answer, picks, day }))
  return { confirmed: confirmedTopicsAt(world, book, chapter) }
}
