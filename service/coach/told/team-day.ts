/*
 * Proposes what a team can run together on one named day, and which session of the next two weeks
 * suits a newcomer. For the day it first takes what the calendar holds, then looks at the days
 * beside it, and only then makes something up by weekday and time. Both answers are short lines to
 * read and change nothing.
 */
import { shiftDateKey, weekdayIndex } from '../../../src/lib/time.ts'
import { trimmedText } from '../../../src/lib/checks.ts'
import { daysNamed, timeNamed } from '../../figures/question.ts'
import { dayText } from '../../figures/words.ts'
import { sessionsOfTeam } from '../../teams/sessions.ts'
import { groupsIn } from './meetings.ts'
import { nextOfTeam } from './next-of-team.ts'
import { ofTeam, type Told } from './team.ts'

/** 周日早上带大家跑什么好: one session for the day that is named */

const SATURDAY = 5

/** Whoever runs for as long comes back with all others. */
const byTime = (seconds: number) => `出去${Math.round(seconds / 120)}分钟就一起掉头，快慢同时回来`

const oneDay: Told = (glance, team) => {
  const { question, today, world } = glance
  // 周日带大家跑什么 and then 就是周日那次 name one day.
  const [day, other] = new Set(daysNamed(question, today, 'future'))
  // Null without a day, with two different ones, or with one that is past.
  if (!day || other || day < today) return null
  const seconds = timeNamed(question)
  const next = nextOfTeam(glance, team)
  if (next?.day === day) {
    const name = trimmedText(next.session.details?.name)
    const groups = groupsIn(next).filter(({ amount }) => amount)
    if (groups.length)
      return [
        `就跑排好的「${name}」：${groups.map((group) => `${group.name}${group.amount}`).join('，')}。`,
        '新人跑一两组就收，有伤的只慢跑。',
      ]
    return [
      `就跑排好的「${name}」，${seconds ? byTime(seconds) : '快的跑满，慢的和新人提前折返'}。`,
      '快慢各找一个人带，有伤的最多跑一半。',
    ]
  }
  // The day before and the day after are looked at, so that nothing fast is put next to another
  // session.
  const [beside] = sessionsOfTeam(world, team, shiftDateKey(day, -1), shiftDateKey(day, 1))
  if (beside)
    return [
      seconds ? `一起慢跑，${byTime(seconds)}。` : '一起慢跑 45 分钟，能整句说话就行。',
      `${dayText(beside.date.slice(0, 10), today)}有「${beside.details?.name}」，挨着就别再上快的。`,
    ]
  // Saturday, Sunday or a given time leads to a long run. Without a time 4800 seconds are taken:
  // 4800 / 120 makes 40 minutes out, then the same way back.
  if (weekdayIndex(day) >= SATURDAY || seconds)
    return [`一起跑长的，${byTime(seconds ?? 4800)}。`, '新人跑一半，找个老队员陪着。']
  return ['6 次 3 分钟快、2 分钟慢，按时间跑，快慢一起起、一起停。', '新人跑 3 次，有伤的改成慢跑。']
}

/**
 * Judged by the name alone; a session without a name counts as gentle.
 */
const IS_HARD = /间歇|重复|节奏|阈值|变速|坡|冲刺|法特莱克/
const TWO_WEEKS = 14

/** 哪堂适合新人, 让他周三来还是周日来 */
const forNewcomer: Told = ({ world, today }, team) => {
  const sessions = sessionsOfTeam(world, team, today, shiftDateKey(today, TWO_WEEKS)).sort((one, other) =>
    one.date.localeCompare(other.date),
  )
  const nameOf = ({ date, details }: (typeof sessions)[number]) =>
    `${dayText(date.slice(0, 10), today)}的「${details?.name}」`
  const isHard = ({ details }: (typeof sessions)[number]) => IS_HARD.test(details?.name ?? '')
  // The list is sorted by date, so these are the earliest gentle and the earliest hard session.
  const [gentle, hard] = [sessions.find((one) => !isHard(one)), sessions.find(isHard)]
  if (!gentle)
    return hard ? [`这两周都是快的，${nameOf(hard)}来也行，只热身和慢跑。`, '跟慢组，跑一半就收。'] : null
  return [
    `${nameOf(gentle)}，跟慢组，跑一半就折返。`,
    ...(hard ? [`${nameOf(hard)}是快的，来满两个月再跟。`] : []),
  ]
}

export const teamDayTellers = ofTeam({ teamDay: oneDay, teamForNewcomer: forNewcomer })
