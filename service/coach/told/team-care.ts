import { sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { teamInjuries } from '../../body/team-health.ts'
import type { Glance } from '../../figures/glance.ts'
import { shortNumber } from '../../figures/words.ts'
import type { Team } from '../../teams/teams.ts'
import { idleIn, ranked } from './team-running.ts'
import { lastWeeks } from './seen.ts'
import { listed, namesOf, ofTeam, type Told } from './team.ts'

/** After whom whoever leads the team should ask */

const urge: Told = (glance, team) => {
  const { fit, hurt } = idleIn(glance, team)
  const others = fit.filter((name) => name !== '你')
  const leaveAlone = hurt.length ? `${listed(hurt)}带着伤，别催` : ''
  return others.length
    ? [
        `问${listed(others)}一句就好${leaveAlone && `，${leaveAlone}`}。`,
        '复制这句发：「好几天没见你跑了，最近怎么样？有空来慢慢跑一圈。」',
      ]
    : [leaveAlone ? `不用催，${leaveAlone}。` : '不用催，人人都跑了。']
}

/** So much more than usual is too fast a rise, */
const STEEP = 1.3
/** and less than this isn't much for anybody. */
const LITTLE_KM = 15
const WEEKS = 4

/** Who ran much more in a week than in the weeks before: the week asked about, else the last seven days */
function riseIn(glance: Glance, team: Team) {
  const asked = ranked(glance, team).period
  const isWeek = asked.from > shiftDateKey(asked.to, -7)
  const period = isWeek ? asked : lastWeeks(glance, 1, '最近七天')
  const { members } = ranked(glance, team, period)
  const to = shiftDateKey(period.from, -1)
  const before = ranked(glance, team, { ...period, from: shiftDateKey(to, 1 - 7 * WEEKS), to }).members
  const usual = new Map(before.map(({ name, km }) => [name, km / WEEKS]))
  return {
    period,
    steep: members
      .map(({ name, km }) => ({ name, km, usually: usual.get(name) ?? 0 }))
      .filter(({ km, usually }) => km > LITTLE_KM && km > usually * STEEP),
  }
}

const overdone: Told = (glance, team) => {
  const { period, steep } = riseIn(glance, team)
  return steep.length
    ? [
        `${period.name}有${steep.length}人跑多了：${listed(steep.map(({ name, km, usually }) => `${name}（${shortNumber(km)}公里，平时${shortNumber(usually)}）`))}。`,
        '[做：劝一句下周回到平时的量]，多出三成最容易伤。',
      ]
    : [`没有，${period.name}没有谁比平时多出三成。`]
}

/** So much more or less than usual is a difference. */
const ALIKE = 0.15

/** Whether the team's last seven days were heavier than usual */
const load: Told = (glance, team) => {
  const { today } = glance
  const week = { ...lastWeeks(glance, 1, '最近七天') }
  const before = { ...week, from: shiftDateKey(today, -6 - 7 * WEEKS), to: shiftDateKey(today, -7) }
  const [now, usual] = [week, before].map((period) =>
    sumOf(ranked(glance, team, period).members.map(({ km }) => km)),
  ) as [number, number]
  if (!usual) return ['看不出来，前四周队里没有看得到的跑步。']
  const change = now / (usual / WEEKS) - 1
  const verdict =
    Math.abs(change) < ALIKE ? '不重，跟平时差不多' : change > 0 ? '比平时重' : '不重，比平时还轻'
  return [
    `${verdict}，最近七天全队${Math.round(now)}公里，平时一周${Math.round(usual / WEEKS)}公里。`,
    change > ALIKE
      ? '[做：下周只留一堂强度]，组数少三分之一。'
      : '谁一个人跑多了，问一句「谁这周跑太多了」。',
  ]
}

/** So often somebody runs who has a ground for fast sessions. */
const STEADY_RUNS = 3

/** Who is ready for what is fast: nobody who is hurt or runs only now and then */
const readyForFast: Told = (glance, team) => {
  const hurt = new Set(
    teamInjuries(glance.world, team, glance.userId).items.map(({ injury }) => injury.userId),
  )
  const injured = namesOf(glance, [...hurt])
  const { members } = ranked(glance, team, lastWeeks(glance, WEEKS, ''))
  const [steady, seldom] = [true, false].map((isSteady) =>
    members
      .filter(({ name, runs }) => !injured.includes(name) && runs >= STEADY_RUNS * WEEKS === isSteady)
      .map(({ name }) => name),
  ) as [string[], string[]]
  const held = injured.length ? `有伤的先别上：${listed(injured)}。` : ''
  return [
    steady.length
      ? `有${steady.length}人，一周跑三次以上又没伤：${listed(steady)}。`
      : '看得到的人里，还没有谁一周稳稳跑三次。',
    `${held}${seldom.length ? `${listed(seldom)}跑得少，先上一半。` : ''}`,
  ].filter(Boolean)
}

export const teamCareTellers = ofTeam({
  teamUrge: urge,
  teamOverdone: overdone,
  teamFit: readyForFast,
  teamLoad: load,
})
