/*
 * Finds the runner's latest session that was shared with teammates and compares everybody who ran
 * it. `teamSession` picks the run and the team, keeping only teammates whose runs pass the
 * visibility check; `memberOf` turns each run into paces, heart rates and recoveries; `draw` ranks
 * the runner on each measure and builds the headline from those ranks. Without such a session
 * there is no picture.
 */
import { meanOf } from '../../../src/lib/checks.ts'
import { monthDayLabel } from '../../../src/lib/time.ts'
import { repsOf } from '../../figures/which-run.ts'
import { glanceAt, latestRun, memoize, runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { people } from '../../people.ts'
import { round } from '../../numbers.ts'
import { canSeeActivity } from '../../visibility/visibility.ts'
import { visibleToCoach } from '../../visibility/to-coach.ts'
import { teamsOf, type Team } from '../../teams/teams.ts'
import type { SignaturePicture } from '../index.ts'
import { trackOf } from '../run-detail.ts'
import { repsIn } from './session-anatomy.ts'

const DAYS = 60
/** Two members may run the same session by chance. */
const MIN = 3

type Runners = Map<number, Run>

/** The members of a team who ran the same session on the same day, as far as the coach may know of it */
function runnersOf({ world, userId, now }: Glance, { members }: Team, run: Run): Runners {
  // The runner goes in first, so the size of the map counts him as well: `MIN` = 3 is reached with
  // two teammates.
  const runners: Runners = new Map([[userId, run]])
  for (const id of members.keys()) {
    if (id === userId) continue
    const theirs = runsOfDays(glanceAt(world, id, { now }), DAYS).find(
      ({ day, entry }) => day === run.day && entry.name === run.entry.name,
    )
    // A run that fails this check leaves the teammate out of the map, so he counts neither towards
    // `MIN` nor in the ranks and the total.
    if (theirs && canSeeActivity(visibleToCoach(world, userId, id), theirs.activity)) runners.set(id, theirs)
  }
  return runners
}

/** The runner's last session with reps that at least two teammates ran, too, with the team in which most did */
const teamSession = memoize((glance) => {
  const teams = teamsOf(glance.world, glance.userId)
  // Undefined for a runner without teams, hence the `?.` below. If two teams have equally many
  // runners, the stable sort keeps the one that `teamsOf` lists first.
  const togetherOn = (run: Run) =>
    teams
      .map((team) => ({ team, run, runners: runnersOf(glance, team, run) }))
      .sort((one, other) => other.runners.size - one.runners.size)[0]
  const recent = runsOfDays(glance, DAYS)
  // `includes` compares by identity, so this needs `latestRun` to pass the same run objects that
  // `runsOfDays` returned. The costly comparison with all teams comes last and is skipped for runs
  // without reps.
  const found = latestRun(
    glance,
    (run) => recent.includes(run) && repsOf(run).length > 0 && (togetherOn(run)?.runners.size ?? 0) >= MIN,
  )
  return found && togetherOn(found)
})

function memberOf(glance: Glance, id: number, run: Run) {
  const track = trackOf(run)
  const bouts = repsOf(run)
  // Without a track, paces and recoveries stay empty, while the heart rates still come from the
  // bouts.
  const reps = track ? repsIn(run, track, bouts).reps : []
  return {
    name: people(glance.world).get(id)!.nickname,
    self: id === glance.userId,
    pace: reps.map(({ pace }) => pace),
    hr: bouts.map(({ avgHeartRate }) => avgHeartRate && round(avgHeartRate)),
    recovery: reps.slice(0, -1).map(({ recoveryDrop }) => recoveryDrop ?? null),
  }
}
type Member = ReturnType<typeof memberOf>

/** Lower is better. */
const MEASURES: readonly (readonly [label: string, of: (member: Member) => number])[] = [
  ['配速', ({ pace }) => meanOf(pace) ?? Infinity],
  ['最后一组', ({ pace }) => pace.at(-1)!],
  ['稳定', ({ pace }) => Math.max(...pace) - Math.min(...pace)],
  ['恢复', ({ recovery }) => -(meanOf(recovery) ?? 0)],
]

export default {
  kind: 'team_session',
  draw(glance) {
    const found = teamSession(glance)
    if (!found) return null
    const { team, run, runners } = found
    const members = [...runners].map(([id, theirs]) => memberOf(glance, id, theirs))
    const self = members.find((member) => member.self)!
    // One plus the number of members who are strictly better, so equals share a rank: with paces
    // of 240, 250 and 250, both runners at 250 are second.
    const ranks = MEASURES.map(([label, measure]) => ({
      label,
      rank: 1 + members.filter((member) => measure(member) < measure(self)).length,
    }))
    // Pace has to stay the first entry of `MEASURES`, because the headline words it separately
    // from the others.
    const [pace, ...others] = ranks
    // On equal ranks the earlier measure stays. The headline names it only if it beats the pace:
    // third in pace and first in another measure gives both, second in each gives the pace alone.
    const best = others.reduce((one, other) => (other.rank < one.rank ? other : one))
    return {
      headline:
        best.rank < pace!.rank
          ? `配速第 ${pace!.rank}，${best.label}第 ${best.rank}`
          : `配速排在队里第 ${pace!.rank}`,
      context: `${team.name} · ${monthDayLabel(run.day)} · ${run.entry.name}`,
      method: '稳定看最快和最慢一组差多少，恢复看每组之后心率降了多少。只算让你看得到训练的队友。',
      people: members,
      ranks,
      total: members.length,
    }
  },
} satisfies SignaturePicture
