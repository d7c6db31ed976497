/*
 * Picks the chapters to offer a runner and says why each one fits now. Injury, planned sessions
 * and next race each give a list of fits, which readingsFor joins in that order, thins to one per
 * chapter and cuts to the maximum. Only then does pickFor look up the book and the reader's
 * progress. If no list has anything, a single general chapter is offered as a fallback.
 */
import type { TrainingReadingPick, TrainingReadings } from '../../src/lib/api/library.ts'
import { estimateReadingMinutes, partOfChapter } from '../../src/library/reading/progress.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { chapterAt } from '../library/books.ts'
import { shelfOf } from '../library/shelf.ts'
import { openInjuries } from './body.ts'
import { memoize, type Glance } from './glance.ts'
import { mayRun } from './limits.ts'
import { isHard, plannedAhead, sessionText, type DatedSession } from './plan.ts'
import { nextRace, raceSituations } from './races.ts'
import { dayText } from './words.ts'

/** Chapters of the library that fit this week's sessions, an injury that hasn't healed, and the next race */

interface Fit {
  /** A book and its chapter: intervals/2 */
  place: string
  /**
   * The sentence shown with the chapter.
   */
  reason: string
  /**
   * A short label that goes into contextTags, not into the pick itself.
   */
  tag: string
}

const MAX = 4
const LONG_KM = 18
/**
 * In days. A race further away than this adds no chapter.
 */
const RACE_IN_SIGHT = 70
const LAST_WEEK = 7
/**
 * Rounded down, so that 21.0975 km counts as long too.
 */
const HALF_MARATHON = 21

// ---- Sessions ----

/** A session gets the chapter of the first row that fits. */
const SESSION_CHAPTERS: readonly [(due: DatedSession) => boolean, string, string][] = [
  [({ session }) => session.isRace, 'mind/4', '站到起跑线前看一眼'],
  [({ session }) => session.name.includes('坡'), 'form/4', '上坡、下坡各有要注意的地方'],
  [({ session }) => session.effort === '阈值', 'intervals/1', '先弄清楚那条线在哪里'],
  [({ session }) => isHard(session), 'intervals/2', '第一组该多快，这里讲得最细'],
  [({ session }) => session.isRun && session.km >= LONG_KM, 'base-building/3', '长跑的用处就在最后那段'],
  [({ session }) => !session.isRun, 'strength/2', '跟快跑怎么错开'],
]

/**
 * Empty while the runner may not run, even if sessions are planned.
 */
const weekFits = memoize((glance): Fit[] => {
  if (!mayRun(glance)) return []
  const { today } = glance
  // Sessions from this day on belong to next week and are left out.
  const nextMonday = shiftDateKey(mondayOf(today), 7)
  return plannedAhead(glance)
    .filter(({ day }) => day < nextMonday)
    .flatMap((due) => {
      // The order of the rows decides: a race that is also hard gets mind/4, not intervals/2. A
      // session that fits no row adds nothing.
      const fitting = SESSION_CHAPTERS.find(([fits]) => fits(due))
      if (!fitting) return []
      const tag = sessionText(due.session)
      return { place: fitting[1], reason: `${dayText(due.day, today)}有${spaced(tag)}，${fitting[2]}`, tag }
    })
})

/** Adds a space before a digit or letter: 有 6 × 1000 米, but 有长距离 */
const spaced = (words: string) => (/^[\dA-Za-z]/.test(words) ? ` ${words}` : words)

// ---- The body ----

function injuryFit(glance: Glance): Fit[] {
  // Only the first open injury gets a chapter.
  const [worst] = openInjuries(glance)
  if (!worst) return []
  // Keeps what stands before the first separator; a site without one stays whole.
  const site = worst.bodySite.split(' · ')[0]!
  const tag = `${site}还没好`
  // Comes before the tests of the site, so a stopped runner gets this chapter whatever hurts.
  if (worst.status === 'STOPPED') return [{ place: 'injury/3', reason: `${site}歇着，养好了从走路开始`, tag }]
  if (worst.bodySite.includes('跟腱'))
    return [{ place: 'injury/4', reason: `${tag}，早上第一步会告诉你`, tag }]
  // Matches 胫骨, 跖骨 and 股骨 anywhere in the full site, not just in the shortened one.
  if (/[胫跖股]骨/.test(worst.bodySite)) {
    return [{ place: 'injury/2', reason: `${tag}，骨头疼要另外对待`, tag }]
  }
  return [{ place: 'injury/1', reason: `${tag}，今天跑不跑，给它打个分`, tag }]
}

// ---- The race ----

function raceFit(glance: Glance): Fit[] {
  const race = nextRace(glance)
  if (!race || race.days > RACE_IN_SIGHT || !mayRun(glance)) return []
  const tag = `${race.name} ${race.days} 天后`
  const isLong = race.km >= HALF_MARATHON
  // Must come before raceNear, which holds in these days as well because its limit is never below
  // 7.
  if (race.days <= LAST_WEEK)
    return [{ place: isLong ? 'night-bag/1' : 'mind/4', reason: `${race.name}就在这几天`, tag }]
  if (raceSituations.raceNear(glance))
    return [{ place: 'taper-size/1', reason: `离${spaced(race.name)}还有 ${race.days} 天，该减了`, tag }]
  const place = isLong ? 'marathon/2' : 'mind/1'
  return [{ place, reason: `离${spaced(race.name)}还有 ${race.days} 天，配速现在就练`, tag }]
}

// ---- Together ----

function pickFor({ world, userId }: Glance, { place, reason }: Fit): TrainingReadingPick {
  const { book, index, chapter } = chapterAt(place)
  const { title, byline, summary, sourceType, domains } = book
  // Progress is looked up by the book's title, not by its place.
  const read = shelfOf(world, userId).progress.get(title)
  return {
    title,
    byline,
    summary,
    sourceType,
    domains,
    kind: 'chapter',
    chapter: index,
    chapterTitle: chapter.title,
    reason,
    minutes: estimateReadingMinutes(chapter.text.length, 0),
    percent: read && read.chapter > partOfChapter(index) ? 100 : null,
  }
}

/** For weeks in which nothing else fits */
const anyWeek = (glance: Glance): Fit => ({
  place: 'base-building/1',
  reason: `${plannedAhead(glance).length ? '' : '这周没有排课，'}从最常跑的那种速度读起`,
  tag: '',
})

export function readingsFor(glance: Glance): TrainingReadings {
  const fits = [...injuryFit(glance), ...weekFits(glance), ...raceFit(glance)]
  // The map keeps the position of the first fit for a chapter but the reason and tag of the last.
  // With interval sessions on Tuesday and Thursday, the chapter stays where Tuesday put it and
  // speaks of Thursday. Cutting after this step keeps duplicates from using up places, and
  // injuries come first, so they survive the cut.
  const chosen = [...new Map(fits.map((fit) => [fit.place, fit])).values()].slice(0, MAX)
  return {
    fallback: !chosen.length,
    headline: chosen.length ? null : '先读这一章',
    contextTags: chosen.map(({ tag }) => tag),
    picks: (chosen.length ? chosen : [anyWeek(glance)]).map((fit) => pickFor(glance, fit)),
  }
}
