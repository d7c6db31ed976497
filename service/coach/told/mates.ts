/*
 * Answers questions about one teammate or friend, from their records, their best times or their
 * injuries, as far as `toldOf` lets the asking one see them. `mateOf` picks the person, and the
 * two exported tellers return null when nobody is named. What is hidden is answered with a
 * sentence saying so and a hint to ask in person. A comparison goes to `fasterTold`, which makes
 * its own check for each person.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { mondayOf } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { injuryStatusLabel, worstInjury } from '../../../src/training/body/injury.ts'
import { injuriesOf } from '../../body/injuries.ts'
import type { Glance } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { dayText } from '../../figures/words.ts'
import { people } from '../../people.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { toldOf } from '../../sight/told.ts'
import { distanceFor } from './bests.ts'
import { recordsTold } from './records.ts'
import { recordsOfMate, timesOf } from './runs-meant.ts'

/** What the coach says of a teammate or a friend: as much as they let the asking one see, and that there is more */

export const ASK_THEM = '[做：想知道细的，直接问一句]。'

export const mateOf = ({ world, asked }: Glance) => {
  // Takes the first one named. The `!` relies on that id being known to `people`.
  const id = asked.mates[0]
  return id === undefined ? null : { id, name: people(world).get(id)!.nickname }
}

/**
 * Ends today and not on Sunday, so it covers what has been run so far.
 */
const thisWeek = ({ today }: Glance): Period => ({
  from: mondayOf(today),
  to: today,
  name: '这周',
  of: 'week',
})

/** Who of two is the faster, by what both show: their best over the distance that is named, else 10 km */
function fasterTold(glance: Glance, ids: readonly number[]): string[] {
  const { world, userId, today, asked } = glance
  const metres = distanceFor(asked.km) ?? 10_000
  // Whoever hides their times or has none at this distance drops out. The asking one's own times
  // need no permission.
  const bests = ids.flatMap((id) => {
    const best =
      id === userId || toldOf(world, userId, id).bestEfforts
        ? bestEffortsOf(world, id, today).distances.find(({ distanceM }) => distanceM === metres)?.best
        : null
    return best
      ? [{ name: id === userId ? '你' : people(world).get(id)!.nickname, seconds: best.elapsedSeconds }]
      : []
  })
  // Both must be left for a verdict; one time alone is not told.
  if (bests.length < 2) return ['他们没有都把成绩给你看，我比不出来。', '各练各的就好，比的是自己上个月。']
  const [first, second] = bests.sort((one, other) => one.seconds - other.seconds)
  return [
    `${first!.name}快，${bestEffortDistanceLabel(metres)}最好${formatClockDuration(first!.seconds)}，${second!.name}是${formatClockDuration(second!.seconds)}。`,
    '各练各的就好，比的是自己上个月。',
  ]
}

export function mateRecordsTold(glance: Glance): string[] | null {
  const { world, userId, asked } = glance
  const mate = mateOf(glance)
  if (!mate) return null
  // Comes before the checks on sight, since `fasterTold` checks each person itself. With one mate
  // named, the asking one is put beside them.
  if (asked.turn === 'compare')
    return fasterTold(glance, asked.mates.length > 1 ? asked.mates : [userId, mate.id])
  const sight = toldOf(world, userId, mate.id)
  if (asked.turn === 'best' && !sight.bestEfforts) return [`${mate.name}的成绩我看不到。`, ASK_THEM]
  if (sight.training === 'NONE') return [`${mate.name}的训练我看不到。`, ASK_THEM]
  const records = recordsOfMate(glance, mate.id)
  // A question that names no time, turn or kind is told for this week. The week goes into copies,
  // so the glance that was passed in stays as it was.
  const isOpen = !timesOf(records).length && !asked.turn && !asked.kind
  const told = recordsTold(
    isOpen ? { ...records, glance: { ...glance, asked: { ...asked, past: [thisWeek(glance)] } } } : records,
  )
  // With MATCHED only part of the training is seen, so the answer says that the figures aren't the
  // whole.
  return sight.training === 'MATCHED' ? [...told, '我只看得到跟团队课有关的。'] : told
}

export function mateBodyTold(glance: Glance): string[] | null {
  const { world, userId, today } = glance
  const mate = mateOf(glance)
  if (!mate) return null
  if (!toldOf(world, userId, mate.id).injuries)
    return [`${mate.name}的伤病我看不到。`, '[做：直接问一句好点没有]。']
  // Healed injuries are filtered out first, or one of them might be picked as the worst.
  const worst = worstInjury(injuriesOf(world, mate.id).filter(({ status }) => status !== 'RECOVERED'))
  if (!worst) return [`${mate.name}的伤病记录里，现在没有没好的伤。`]
  // Compared with null, so that a score of 0 is still told.
  const score = worst.painScore === null ? '' : `，最近一次记的是疼${worst.painScore}分`
  return [
    `${mate.name}的${worst.bodySite.split(' · ')[0]}还没好，现在${injuryStatusLabel(worst.status)}${score}。`,
    `从${dayText(worst.startedOn, today)}开始的，什么时候好说不准。${
      worst.status === 'STOPPED' ? '先别叫去跑，来计时、吃早饭都行。' : '强度课先别叫上。'
    }[做：当面问一句今天疼几分]。`,
  ]
}
