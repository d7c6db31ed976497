/*
 * Compares an easy run kilometre by kilometre with earlier easy runs of similar length on the same
 * course. The run is picked once in a memoized step that both `run` and `draw` use, so they agree
 * on it. A few earlier runs become ghosts with a running time gap, while a wider group only serves
 * to rank the effort of each kilometre. The headline is then read from the finished ghost data, so
 * its seconds match the final lead there.
 */
import { daysBetween, monthDayLabel } from '../../../src/lib/time.ts'
import { finalLeadText, readGhostRace } from '../../../src/visuals/ghost-race/ghost-race.ts'
import { isEasy, runInQuestion } from '../../figures/which-run.ts'
import { latestRun, memoize, runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { courseName } from '../../runs/courses.ts'
import { round } from '../../numbers.ts'
import type { SignaturePicture } from '../index.ts'
import { kmSplitsOf, trackOf } from '../run-detail.ts'

const DAYS = 500
const MAX_RUNS = 8
/** Two runs on one route count as equally long up to this difference. */
const AS_LONG_KM = 0.4

const routeOf = ({ activity }: Run) => activity.outings[0]?.route

/** Earlier easy runs on the same route that were about as long, oldest first */
function runsLike(glance: Glance, run: Run): Run[] {
  // Comparing days strictly leaves out the run itself and others of the same day. The limit is
  // exclusive, too: for 8 km, a run of 8.3 km fits and one of 8.5 km doesn't.
  const isLikeIt = (other: Run) =>
    other.day < run.day &&
    routeOf(other)?.course === routeOf(run)?.course &&
    isEasy(other) &&
    Math.abs((other.entry.distanceKm ?? 0) - (run.entry.distanceKm ?? 0)) < AS_LONG_KM
  // Without this check, two runs that both lack a route would match, since undefined equals
  // undefined.
  return routeOf(run) ? runsOfDays(glance, DAYS).filter(isLikeIt) : []
}

/** The run that the question means; if no earlier run is like it, the last easy run for which there is one */
const raceOf = memoize((glance) => {
  const requested = runInQuestion(glance)
  const run =
    requested && runsLike(glance, requested).length
      ? requested
      : latestRun(glance, (one) => isEasy(one) && runsLike(glance, one).length > 0)
  return run && { run, others: runsLike(glance, run) }
})

/**
 * A run without a known pace can't beat one that has a pace.
 */
const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm ?? Infinity
const YEAR = 365

/** The last one, the fastest, and one from about a year ago if there is any; no run twice */
function ghostsAmong(others: readonly Run[], run: Run) {
  // Needs at least one earlier run, which raceOf ensures, and relies on the order oldest first.
  const last = others.at(-1)!
  const fastest = others.reduce((best, one) => (paceOf(one) < paceOf(best) ? one : best))
  const fromYear = (one: Run) => Math.abs(daysBetween(one.day, run.day) - YEAR)
  const yearAgo = others.reduce((nearest, one) => (fromYear(one) < fromYear(nearest) ? one : nearest))
  // The earlier run may be 321 to 409 days old to stand for last year. Otherwise `last` fills the
  // place, and the filter drops it as a repeat. The filter keeps the first entry of a run, so a
  // latest run that is also the fastest appears only as 'last'.
  return [
    { key: 'last', label: monthDayLabel(last.day), role: '那次', run: last },
    { key: 'fastest', label: '最快一次', role: '最快那次', run: fastest },
    { key: 'year', label: '去年同期', role: '去年那次', run: fromYear(yearAgo) < 45 ? yearAgo : last },
  ].filter(({ run }, index, all) => all.findIndex((one) => one.run === run) === index)
}

const kilometresOfRun = (run: Run) => {
  const track = trackOf(run)
  return track ? kmSplitsOf(track) : []
}

export default {
  kind: 'ghost_race',
  run: (glance) => raceOf(glance)?.run,
  draw(glance) {
    const found = raceOf(glance)
    if (!found) return null
    const { run, others } = found
    const chosen = ghostsAmong(others, run)
    // The ghosts come first and the set removes overlaps with the latest eight. An old ghost
    // outside those eight still counts in the ranking.
    const compared = [...new Set([...chosen.map((ghost) => ghost.run), ...others.slice(-MAX_RUNS)])]
    const kilometres = new Map([run, ...compared].map((one) => [one, kilometresOfRun(one)]))
    const own = kilometres.get(run)!
    if (own.length < 2) return null

    const effortAt = (one: Run, index: number) => kilometres.get(one)![index]?.effort ?? 0
    // Rank 1 is the hardest effort. An effort of 3.0 against 3.4, 2.8 and 3.1 ranks third; missing
    // efforts count as 0, and ties share a rank.
    const km = own.map(({ km, seconds, avgHr, ascent, effort }, index) => ({
      km,
      pace: seconds,
      effort: effort && round(effort, 1),
      avgHr,
      ascent,
      rank: 1 + compared.filter((other) => effortAt(other, index) > (effort ?? 0)).length,
    }))
    const ghosts = chosen.map(({ run: ghost, ...names }) => {
      // Positive means this run is ahead. Own kilometres of 300 and 310 s against 305 and 308 s
      // give 5, then 3. The sum itself stays unrounded, so rounding errors don't add up, and
      // kilometres the ghost lacks become null.
      let lead = 0
      const diff = own.map(({ seconds }, index) => {
        const other = kilometres.get(ghost)![index]
        return other ? Math.round((lead += other.seconds - seconds)) : null
      })
      return { ...names, diff }
    })
    const data = { ghosts, km, runs: compared.length + 1 }
    const [last] = readGhostRace(data).ghosts
    // The text may carry a typographic minus, which Number would turn into NaN, so it becomes a
    // hyphen first.
    const seconds = Number(finalLeadText(last)!.replace('−', '-'))
    const name = `比 ${last!.label}那次`
    return {
      headline:
        Math.abs(seconds) < 5
          ? `和 ${last!.label}那次一样快`
          : `${name}${seconds > 0 ? '快' : '慢'} ${Math.abs(seconds)} 秒`,
      context: `${courseName(routeOf(run)!.course)} ${Math.round(run.entry.distanceKm ?? 0)} 公里 · ${monthDayLabel(run.day)}`,
      method: '只比同一条路、差不多长的轻松跑。吃力程度看每公里后半段的心率，排名是和这条路上的其他几次比。',
      ...data,
    }
  },
} satisfies SignaturePicture
