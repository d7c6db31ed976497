/*
 * Turns a list of track points into a race course with distance, height profile and slope
 * sections, and keeps the courses per person in the world. What is stored holds only what follows
 * from the points, plus a reading once previewCourse has made one. Each answer passes through
 * describe, which adds similar climbs from the runner's current training spots. The sample
 * runner's list starts with a generated course, and new ones go in front of it.
 */
import type { CourseSection, RaceCourse } from '../../src/lib/api/routes.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { isPlannedRace } from '../../src/training/entries/plan-entries.ts'
import { completeTotals } from '../../src/training/workout/walk.ts'
import { sampleId, todayOf } from '../people.ts'
import { toPoint, toPosition } from '../runs/city.ts'
import { encodePolyline, routeReader } from '../runs/courses.ts'
import { distanceBetween } from '../segments/paths.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { analysisOf, type StoredAnalysis } from './analysis.ts'
import type { CoursePoint } from './gpx.ts'
import { spotsOf } from './spots.ts'

/** The courses of future races, and the coach's advice for them */

interface StoredCourse {
  /**
   * Sections are stored without similarSpot, because that depends on where the runner trains and
   * is looked up anew for each answer.
   */
  course: Omit<RaceCourse, 'sections' | 'ai'>
  sections: Omit<CourseSection, 'similarSpot'>[]
  reading?: StoredAnalysis<NonNullable<RaceCourse['ai']['result']>>
}

const MAX = 5
const LONGEST_NAME = 120
const MAX_POINTS = 300
/**
 * A shorter track gives no course, which addCourse reports as invalid.
 */
const SHORTEST_KM = 1

// ---- From the file to its slopes ----

/** Slopes are measured over this many metres. */
const WINDOW = 500
/**
 * As a fraction: 10 m of height over a 500 m window is just enough for UP or DOWN.
 */
const SLOPE = 0.02

const tenth = (value: number) => Number(value.toFixed(1))

/**
 * Cuts the profile into windows, classes each by the heights at its two ends, and joins neighbours
 * of the same kind. Needs a profile with at least one point, and courseFrom calls it only with two
 * or more.
 */
function sectionsIn(profile: RaceCourse['profile']): StoredCourse['sections'] {
  const sections: { kind: CourseSection['kind']; from: number; to: number }[] = []
  // Takes the first profile point at or after the distance, without interpolating, and the last
  // height beyond the end. The tiny tolerance absorbs rounding errors in the kilometres.
  const heightAt = (km: number) => profile.find(([at]) => at >= km - 1e-9)?.[1] ?? profile.at(-1)![1]
  const end = profile.at(-1)![0]
  // A remainder of 50 m or less gets no section, as its slope would say little: a 6.03 km course
  // ends its sections at km 6, while 6.2 km adds one of 200 m.
  for (let from = 0; from < end - 0.05; from += WINDOW / 1000) {
    const to = Math.min(end, from + WINDOW / 1000)
    const slope = (heightAt(to) - heightAt(from)) / ((to - from) * 1000)
    const kind = slope >= SLOPE ? 'UP' : slope <= -SLOPE ? 'DOWN' : 'FLAT'
    const last = sections.at(-1)
    // Stretches the section already in the list, so four climbing windows in a row become one
    // climb of 2 km.
    if (last?.kind === kind) last.to = to
    else sections.push({ kind, from, to })
  }
  return sections.map(({ kind, from, to }, index) => {
    // Compares only the two ends of the joined section, so dips in between don't count. A rise of
    // 60 m over 2 km gives a grade of 3 and a gain of 60; a descent gives a gain of 0.
    const rise = heightAt(to) - heightAt(from)
    return {
      index,
      kind,
      fromKm: tenth(from),
      toKm: tenth(to),
      avgGradePct: tenth((rise / ((to - from) * 1000)) * 100),
      gainM: Math.max(0, Math.round(rise)),
    }
  })
}

function courseFrom(id: number, raceName: string, points: readonly CoursePoint[]): StoredCourse | null {
  const places = points.map(({ position }) => toPoint(position))
  let km = 0
  // Running total in km at each point. It is measured on the full list before thinning, so
  // dropping points doesn't shorten the course.
  const marks = places.map((place, at) => (km += at ? distanceBetween(place, places[at - 1]!) / 1000 : 0))
  if (km < SHORTEST_KM) return null
  // Keeps one point in so many: 1401 points give a step of 5 and 281 kept points. The last point
  // is kept even when the step misses it, or the line would stop before the finish.
  const every = Math.ceil(points.length / MAX_POINTS)
  const kept = points.flatMap((point, at) =>
    at % every === 0 || at === points.length - 1 ? [{ ...point, km: marks[at]! }] : [],
  )
  // Points without a height drop out of the profile but remain in the polyline.
  const profile = kept.flatMap(({ km: at, height }): [number, number][] =>
    height === null ? [] : [[Number(at.toFixed(2)), tenth(height)]],
  )
  // After slice(1), index `at` points to the predecessor in the full profile, so each entry is the
  // height change from one kept point to the next.
  const rises = profile.slice(1).map(([, height], at) => height - profile[at]![1])
  return {
    course: {
      id,
      raceName,
      distanceKm: tenth(km),
      gainM: Math.round(sumOf(rises.filter((rise) => rise > 0))),
      lossM: Math.round(-sumOf(rises.filter((rise) => rise < 0))),
      polyline: encodePolyline(kept.map(({ position }) => position)),
      profile,
    },
    sections: profile.length > 1 ? sectionsIn(profile) : [],
  }
}

// ---- Stored courses ----

const STEPS = 1400

/** The sample runner already has the course of her next race. */
function sampleCourses(world: World): StoredCourse[] {
  const today = todayOf(world, sampleId.runner)
  const race = diaryOf(world, sampleId.runner).trainSets.find(
    (set) => set.date >= today && isPlannedRace(set),
  )
  // With 0 metres the points below coincide, courseFrom returns null and the runner starts without
  // a course.
  const metres = 1000 * (completeTotals(race?.details?.trainTask)?.km ?? 0)
  const route = routeReader({ course: 'wholeRiver', metres })
  const points = Array.from({ length: STEPS + 1 }, (_, step) => {
    const at = (step / STEPS) * metres
    return { position: toPosition(route.point(at)), height: route.height(at) }
  })
  const course = courseFrom(1, race?.details?.name ?? '', points)
  return course ? [course] : []
}

/**
 * Numbering starts at 2 because the sample course has id 1; the counter is shared by all people.
 */
const courses = worldPart('race-courses', (world) => ({
  byPerson: new Map([[sampleId.runner, sampleCourses(world)]]),
  nextId: 2,
}))

const storedOf = (world: World, userId: number) => courses(world).byPerson.get(userId) ?? []

/**
 * In percentage points: a section of 4% matches climbs from 2.5% to 5.5%.
 */
const LIKE_GRADE = 1.5

function describe(world: World, userId: number, { course, sections, reading }: StoredCourse): RaceCourse {
  // Spots are worked out only if the course has a climb to compare. Below, the first climb within
  // range wins, in the order of spotsOf, even if a later one is closer in grade.
  const climbs = sections.some(({ kind }) => kind === 'UP')
    ? spotsOf(world, userId).filter(({ kind }) => kind === 'CLIMB')
    : []
  return {
    ...course,
    sections: sections.map((section) => ({
      ...section,
      similarSpot:
        section.kind === 'UP'
          ? (climbs.find(({ avgGradePct }) => Math.abs(avgGradePct! - section.avgGradePct) <= LIKE_GRADE) ??
            null)
          : null,
    })),
    ai: analysisOf(reading, 0),
  }
}

export const coursesOf = (world: World, userId: number): RaceCourse[] =>
  storedOf(world, userId).map((stored) => describe(world, userId, stored))

/** The new course, or an error code */
export function addCourse(
  world: World,
  userId: number,
  raceName: string,
  points: readonly CoursePoint[],
): RaceCourse | string {
  if (storedOf(world, userId).length >= MAX) return 'race-course-too-many'
  if (!raceName || raceName.length > LONGEST_NAME) return 'race-course-name-invalid'
  const stored = courseFrom(courses(world).nextId, raceName, points)
  if (!stored) return 'race-course-invalid'
  // The id is used up only after the course has proved valid, so refused files leave no gaps.
  courses(world).nextId += 1
  courses(world).byPerson.set(userId, [stored, ...storedOf(world, userId)])
  return describe(world, userId, stored)
}

/**
 * Looks only in this person's list, so an id that belongs to somebody else changes nothing and
 * returns false.
 */
export function deleteCourse(world: World, userId: number, id: number): boolean {
  const all = storedOf(world, userId)
  const rest = all.filter(({ course }) => course.id !== id)
  courses(world).byPerson.set(userId, rest)
  return rest.length < all.length
}

const ADVICE = {
  UP: '步子收小，按用力程度跑，别追配速。',
  DOWN: '放松往下走，不要刹车，也不要抢。',
  FLAT: '回到目标配速，这里把节奏找回来。',
}

export function previewCourse(world: World, userId: number, id: number): RaceCourse | null {
  const stored = storedOf(world, userId).find(({ course }) => course.id === id)
  if (!stored) return null
  const climbs = stored.sections.filter(({ kind }) => kind === 'UP')
  const { distanceKm, gainM } = stored.course
  // Writes into the stored object itself, so later calls of coursesOf include the reading too. Its
  // basis is the same 0 that describe passes to analysisOf.
  stored.reading = {
    at: world.now(),
    basis: 0,
    result: {
      overview: climbs.length
        ? `前 5 公里别抢。第一个上坡在 ${climbs[0]!.fromKm} 公里，慢下来的时间下坡还你。`
        : `全程 ${distanceKm} 公里只爬 ${gainM} 米，没有要躲的坡：前 5 公里别抢，后面按目标配速走。`,
      prepare: climbs.length ? '每周找一段坡练一次。' : '在江边的平路上跑两次比赛配速。',
      sections: stored.sections.map(({ index, kind }) => ({ index, advice: ADVICE[kind] })),
    },
  }
  return describe(world, userId, stored)
}
