import type { Glance } from '../../figures/glance.ts'
import { spaceMixedText } from '../../figures/words.ts'
import type { ComputedAnswer } from '../texts/scripts.ts'
import { mateBodyAnswer, mateRecordsAnswer } from './mates.ts'
import { plannedAnswer } from './planned.ts'
import { ownRecordsAnswer } from './records.ts'
import {
  invitedAnswer,
  mateAttendanceAnswer,
  teamAttendanceAnswer,
  teamFastestAnswer,
  teamInjuriesAnswer,
  teamNextAnswer,
  teamRankingAnswer,
} from './team.ts'

/** Answers that aren't written, but calculated from the records, the calendar or the team */

const answers: Record<ComputedAnswer, (glance: Glance) => string[] | null> = {
  records: ownRecordsAnswer,
  planned: plannedAnswer,
  teamNext: teamNextAnswer,
  teamComing: teamAttendanceAnswer,
  teamRanking: teamRankingAnswer,
  teamFastest: teamFastestAnswer,
  teamHurt: teamInjuriesAnswer,
  mateRecords: mateRecordsAnswer,
  mateBody: mateBodyAnswer,
  mateComing: mateAttendanceAnswer,
  invited: invitedAnswer,
}

/** Null if there is nothing to calculate; then the script's own answers are used. */
export const computedAnswerFor = (teller: ComputedAnswer, glance: Glance): string[] | null =>
  answers[teller](glance)?.map(spaceMixedText) ?? null
