/*
 * Answers questions about other people's running and injuries. `mateOf` finds the person in the
 * parsed question, and what may be said is decided by `visibleIn`, `sharedBests` and
 * `sharedRecords` before anything is put into words. Null means that the question names nobody,
 * and the caller then falls back to the script's own answers; something hidden gets a sentence
 * that says so.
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
import { bestEffortMetres } from './bests.ts'
import { recordsAnswer } from './records.ts'
import { requestedPeriodsOf, sharedBests, sharedRecords, visibleIn } from './runs-meant.ts'

/** What the coach says about a teammate or a friend: only what they share with the runner, if they agreed to AI use */

export const ASK_MATE_DIRECTLY = '[做：想知道细的，直接问一句]。'

export const mateOf = ({ world, parsed }: Glance) => {
  // Only the first person named counts here; comparisons read the whole list themselves.
  const id = parsed.mates[0]
  return id === undefined ? null : { id, name: people(world).get(id)!.nickname }
}

const thisWeek = ({ today }: Glance): Period => ({
  from: mondayOf(today),
  to: today,
  name: '这周',
  of: 'week',
})

/**
 * Names the fastest of these people. It compares the best times that they share, over the distance in the question or
 * else over 10 km.
 */
function fasterAnswer(glance: Glance, ids: readonly number[]): string[] {
  const { world, userId, parsed } = glance
  const metres = bestEffortMetres(parsed.km) ?? 10_000
  // People who share no best over this distance drop out. If two of three remain, those two are
  // compared and the third isn't mentioned.
  const bests = ids.flatMap((id) => {
    const best = sharedBests(glance, id).find(({ distanceM }) => distanceM === metres)?.best
    return best
      ? [{ name: id === userId ? '你' : people(world).get(id)!.nickname, seconds: best.elapsedSeconds }]
      : []
  })
  if (bests.length < 2)
    return ['不是每个人都把成绩给你看，我没法比。', '各练各的就好，要比就跟上个月的自己比。']
  // Sorting in place is fine, since `flatMap` has just built this array.
  const [first, second] = bests.sort((one, other) => one.seconds - other.seconds)
  return [
    `${first!.name}快，${bestEffortDistanceLabel(metres)}最好${formatClockDuration(first!.seconds)}，${second!.name}是${formatClockDuration(second!.seconds)}。`,
    '各练各的就好，要比就跟上个月的自己比。',
  ]
}

export function mateRecordsAnswer(glance: Glance): string[] | null {
  const { userId, parsed } = glance
  const mate = mateOf(glance)
  if (!mate) return null
  // Comes before the visibility checks because `fasterAnswer` leaves out unshared times person by
  // person. With one name in the question, the other side is whoever asks.
  if (parsed.turn === 'compare')
    return fasterAnswer(glance, parsed.mates.length > 1 ? parsed.mates : [userId, mate.id])
  const visibility = visibleIn(glance, mate.id)
  if (parsed.turn === 'best' && !visibility.bestEfforts)
    return [`${mate.name}的成绩我看不到。`, ASK_MATE_DIRECTLY]
  if (visibility.training === 'NONE') return [`${mate.name}的训练我看不到。`, ASK_MATE_DIRECTLY]
  const records = sharedRecords(glance, mate.id)
  // A question without period, turn or kind is answered for this week. The period goes into copies
  // of the glance and the parsed question, so the originals stay as they were for other readers.
  const isOpen = !requestedPeriodsOf(records).length && !parsed.turn && !parsed.kind
  const answer = recordsAnswer(
    isOpen ? { ...records, glance: { ...glance, parsed: { ...parsed, past: [thisWeek(glance)] } } } : records,
  )
  return visibility.training === 'MATCHED' ? [...answer, '我只看得到跟团队课有关的。'] : answer
}

/** Somebody else's worst open injury; null if the coach may see neither their injuries nor the summary of their health */
export function injuryShown(glance: Glance, id: number) {
  // Null stands for hidden, while a visible list without open injuries gives another empty value.
  // `mateBodyAnswer` depends on the difference: it tests for null first, and only then says that
  // nothing is open.
  return visibleIn(glance, id).hurt
    ? worstInjury(injuriesOf(glance.world, id).filter(({ status }) => status !== 'RECOVERED'))
    : null
}

export function mateBodyAnswer(glance: Glance): string[] | null {
  const mate = mateOf(glance)
  if (!mate) return null
  const worst = injuryShown(glance, mate.id)
  if (worst === null) return [`${mate.name}的伤病我看不到。`, '[做：直接问一句好点没有]。']
  if (!worst) return [`${mate.name}的伤病记录里，现在没有还在养的伤。`]
  // Compares with null because 0 is a valid score and should still be named.
  const score = worst.painScore === null ? '' : `，最近一次记的是疼${worst.painScore}分`
  // Only the part of the body site before ' · ' is named.
  return [
    `${mate.name}的${worst.bodySite.split(' · ')[0]}还没好，现在${injuryStatusLabel(worst.status)}${score}。`,
    `从${dayText(worst.startedOn, glance.today)}开始的，什么时候好说不准。${
      worst.status === 'STOPPED' ? '先别约跑步，来计时、吃早饭都行。' : '先别约强度课。'
    }[做：当面问一句今天疼几分]。`,
  ]
}
