/*
 * Sums up the runner's calendar year so far: kilometres by month, overall figures, a few dated
 * moments and the routes run most often. `draw` collects the runs since 1 January and stops if
 * there are none, and the helpers depend on that, since they reduce the list without a starting
 * value. The number of runs and the comparison with last year come from `yearFigures`, the rest
 * mostly from the collected runs.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { daysBetween, mondayOf, monthDayLabel } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { yearFigures } from '../../figures/weeks.ts'
import { isRace, routesRun } from '../../figures/which-run.ts'
import { runsOfDays, type Run } from '../../figures/glance.ts'
import { effortsAtDistance } from '../../runs/efforts.ts'
import type { SignaturePicture } from '../index.ts'

/**
 * Three places belong to the biggest week, the longest run and the fastest 10 km. The races get
 * the others: `slice(3 - 6)` is `slice(-3)`, which keeps the last three.
 */
const MAX_MOMENTS = 6
const MAX_ROUTES = 5
/** Routes that were run less often aren't listed. */
const OFTEN = 3

const kmOf = ({ entry }: Run) => entry.distanceKm ?? 0
const dayOf = ({ day }: { day: string }) => day
/**
 * Throws on an empty list. Among equally long runs the earlier in the list stays.
 */
const longestOf = (runs: readonly Run[]) => runs.reduce((best, run) => (kmOf(run) > kmOf(best) ? run : best))

function biggestWeek(runs: readonly Run[]) {
  const weeks = new Map<string, number>()
  // Weeks are named by their Monday, and a run without a distance adds 0.
  for (const run of runs) weeks.set(mondayOf(run.day), (weeks.get(mondayOf(run.day)) ?? 0) + kmOf(run))
  const [day, km] = [...weeks].reduce((best, week) => (week[1] > best[1] ? week : best))
  return { day, km: Math.round(km) }
}

function fastest(runs: readonly Run[], metres: number) {
  const efforts = effortsAtDistance(
    runs.map(({ activity }) => activity),
    metres,
  )
  // Undefined if there is no effort at this distance; `momentsOf` then leaves that moment out.
  return efforts.sort((one, other) => one.elapsedSeconds - other.elapsedSeconds)[0]
}

function momentsOf(runs: readonly Run[]) {
  const longest = longestOf(runs)
  const week = biggestWeek(runs)
  const tenKm = fastest(runs, 10_000)
  const races = runs.filter(isRace).map(({ day, entry }) => ({
    date: day,
    what: entry.name,
    note: formatClockDuration(entry.durationSeconds),
    tone: 'brand',
  }))
  return [
    { date: week.day, what: '跑得最多的一周', note: `${week.km} 公里` },
    { date: longest.day, what: '最长的一次', note: `${Math.round(kmOf(longest))} 公里` },
    ...(tenKm
      ? [
          {
            date: tenKm.date.slice(0, 10),
            what: '最快的 10 公里',
            note: formatClockDuration(tenKm.elapsedSeconds),
            tone: 'good',
          },
        ]
      : []),
    ...races.slice(3 - MAX_MOMENTS),
  ].sort((one, other) => one.date.localeCompare(other.date))
}

export default {
  kind: 'year_review',
  draw(glance) {
    const year = glance.today.slice(0, 4)
    // Both ends count: on 1 February 31 days have passed since 1 January, which makes 32.
    const days = daysBetween(`${year}-01-01`, glance.today) + 1
    const runs = runsOfDays(glance, days)
    if (!runs.length) return null
    const { runs: count, km, beforeKm } = yearFigures(glance)
    // One entry for each month up to the current one, whether or not it has runs. The padding
    // makes the prefix match the date keys, as in `2025-03` for March.
    const months = Array.from({ length: Number(glance.today.slice(5, 7)) }, (_, index) => {
      const month = `${year}-${String(index + 1).padStart(2, '0')}`
      return { month: index + 1, km: sumOf(runs.filter(({ day }) => day.startsWith(month)).map(kmOf)) }
    })
    // Rounded after adding up: two runs of 40 minutes are 4800 seconds, 1.33 hours, and so 1.
    // Rounding each of them first would give 2.
    const hours = Math.round(sumOf(runs.map(({ entry }) => entry.durationSeconds ?? 0)) / 3600)
    const climb = Math.round(sumOf(runs.map(({ entry }) => entry.elevationMeters ?? 0)))
    // Shown with its sign written separately from the absolute value, and only if `beforeKm` isn't
    // 0.
    const more = km - beforeKm
    return {
      headline: `${year} 年跑了`,
      context: `1月1日 到 ${monthDayLabel(glance.today)}`,
      method: '只算跑步。跑同一条路的，归成一条路线。',
      months,
      stats: [
        { label: '跑步', value: String(count), sub: '次' },
        { label: '时间', value: String(hours), sub: '小时' },
        { label: '出门', value: String(new Set(runs.map(dayOf)).size), sub: '天' },
        { label: '最长一次', value: String(Math.round(kmOf(longestOf(runs)))), sub: '公里' },
        { label: '爬升', value: String(climb), sub: '米' },
        ...(beforeKm
          ? [{ label: '比去年同期', value: `${more < 0 ? '−' : '+'}${Math.abs(more)}`, sub: '公里' }]
          : []),
      ],
      moments: momentsOf(runs),
      routes: routesRun(glance, days)
        .filter((route) => route.runs >= OFTEN)
        .slice(0, MAX_ROUTES)
        .map((route) => ({ name: route.name, count: route.runs, km: route.km })),
    }
  },
} satisfies SignaturePicture
