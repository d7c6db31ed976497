/*
 * Works out what a week or another period comes to once a coming day's run is added. The
 * kilometres already run come from the teller's runs, and the addition is either named in the
 * question or read from the plan. The sum is then set beside the earlier period, or, when the
 * question doubts the amount, beside the four stretches before it.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { openInjuries } from '../../figures/body.ts'
import { lengthOf, periodsIn, type Period } from '../../figures/periods.ts'
import { ownAhead } from '../../figures/plan.ts'
import { dayText } from '../../figures/words.ts'
import { DAYS_IN, type FigureAsked } from '../reading/figure-asked.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { kmOf, kmText, total } from './amounts.ts'
import { currentOf, otherOf } from './beside.ts'
import { runsMeant, type Teller } from './runs.ts'

/** 加上明天 16 公里呢: what a time comes to with what is still to be run */

/** 加上明天的 16 呢, without its unit */
const BARE = /(?:加上?|跑|的|再)(\d{1,2})(?!\d|公里|号|月|点|分)/

/** As far as it is named, else what is planned */
function kmAdded({ glance }: Teller, text: string, day: Period | undefined): number {
  // A distance with its unit comes first, then a bare number, so 加上明天的16呢 gives 16. Zero means
  // that none was named and lets the planned runs of that day count.
  const named = distanceIn(text) ?? Number(BARE.exec(text)?.[1] ?? 0)
  const isDue = (on: string) => day !== undefined && on >= day.from && on <= day.to
  const due = ownAhead(glance).filter(({ day: on, session }) => session.isRun && isDue(on))
  return named || sumOf(due.map(({ session }) => session.km))
}

/** A tenth more than the most of the last weeks is a jump. */
const JUMP = 1.1
const FORMER = 4

/** 会不会涨太猛 */
function steepTold(teller: Teller, period: Period, km: number, kmIn: (period: Period) => number): string[] {
  // The former stretches have the same number of days as the period and lie back to back before
  // it. For a week they start 7, 14, 21 and 28 days earlier.
  const days = lengthOf(period)
  const most = Math.max(
    ...Array.from({ length: FORMER }, (_, place) => {
      const from = shiftDateKey(period.from, -days * (place + 1))
      return kmIn({ ...period, from, to: shiftDateKey(from, days - 1) })
    }),
  )
  const sum = `${period.name}就是${kmText(km)}，前${FORMER}${days > DAYS_IN.week ? '个月' : '周'}`
  // An open injury is answered before any sum is judged, and is looked up only when the runs are
  // the asker's own.
  const [hurt] = teller.isOwn ? openInjuries(teller.glance) : []
  if (hurt) return [`现在先别加，${hurt.bodySite.split(' · ')[0]}还没好。`, `${sum}最多${kmText(most)}。`]
  // With 40 km as the most so far, 46 is a jump and 43 is not.
  return [
    km > most * JUMP ? `有点猛，${sum}最多才${kmText(most)}。` : `不会，${sum}里最多跑过${kmText(most)}。`,
  ]
}

export function plusTold(teller: Teller, asked: FigureAsked): string[] {
  const { today } = teller.glance
  const { text } = asked
  const week = { ...currentOf('week', today), to: shiftDateKey(currentOf('week', today).from, 6) }
  // The first period asked about that has not ended yet, else this whole week, stretched to its
  // seventh day so that a later day of it still falls inside.
  const period = asked.periods.find(({ to }) => to >= today) ?? week
  const [day] = periodsIn(text, today, 'future').filter(({ from }) => from > today)
  // Kind and distance are cleared, since a distance in the question is what gets added and should
  // not narrow the runs that are summed.
  const kmIn = (one: Period) => total(runsMeant(teller, { ...asked, kind: null, km: null }, one), kmOf)
  const ran = kmIn(period)
  const when = day?.of === 'day' ? dayText(day.from, today) : (day?.name ?? '')
  // On a Sunday tomorrow is no part of this week.
  if (day && day.from > period.to)
    return [`${when}不算在${period.name}里了，${period.name}是${kmText(ran)}。`]
  const more = kmAdded(teller, text, day)
  if (!more) return [`${when}没有要跑的，${period.name}还是${kmText(ran)}。`]
  const all = ran + more
  if (/[太猛]|会不会|多吗|多不多|过量/.test(text)) return steepTold(teller, period, all, kmIn)
  const other = otherOf(period, today)
  const before = kmIn(other)
  // Rounded to whole kilometres: 52 beside 45.6 is 6 more.
  const change = `${all < before ? '少' : '多'}${kmText(Math.round(Math.abs(all - before)))}`
  return [
    `加上${when}的${kmText(more)}，${period.name}就是${kmText(all)}，比${other.name}${change}。`,
    `到今天${kmText(ran)}，${other.name}${kmText(before)}。`,
  ]
}
