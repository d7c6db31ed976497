import type { Glance } from '../../figures/glance.ts'
import { spaced } from '../../figures/words.ts'
import type { ComputedAnswer } from '../texts/scripts.ts'
import { mateBodyAnswer, mateRecordsAnswer } from './mates.ts'
import { plannedAnswer } from './planned.ts'
import { ownRecordsAnswer } from './records.ts'
import {
  invitedAnswer,
  mateComingAnswer,
  teamComingAnswer,
  teamFastestAnswer,
  teamHurtAnswer,
  teamNextAnswer,
  teamRankingAnswer,
} from './team.ts'

/** Answers that aren't written, but calculated from the records, the calendar or the team */

const answers: Record<ComputedAnswer, (glance: Glance) => string[] | null> = {
  records: ownRecordsAnswer,
  planned: plannedAnswer,
  teamNext: teamNextAnswer,
  teamComing: teamComingAnswer,
  teamRanking: teamRankingAnswer,
  teamFastest: teamFastestAnswer,
  teamHurt: teamHurtAnswer,
  mateRecords: mateRecordsAnswer,
  mateBody: mateBodyAnswer,
  mateComing: mateComingAnswer,
  invited: invitedAnswer,
}

/** Null if there is nothing to calculate; then the script's own answers are used. */
export const computedAnswerFor = (teller: ComputedAnswer, glance: Glance): string[] | null =>
  answers[teller](glance)?.map(spaced) ?? null
