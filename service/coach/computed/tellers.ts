import type { Glance } from '../../figures/glance.ts'
import { spaced } from '../../figures/words.ts'
import type { Teller } from '../texts/scripts.ts'
import { mateBodyTold, mateRecordsTold } from './mates.ts'
import { plannedTold } from './planned.ts'
import { ownFigures } from './records.ts'
import {
  invitedTold,
  mateComingTold,
  teamComingTold,
  teamFastestTold,
  teamHurtTold,
  teamNextTold,
  teamRankingTold,
} from './team.ts'

/** Answers that aren't written, but calculated from the records, the calendar or the team */

const answers: Record<Teller, (glance: Glance) => string[] | null> = {
  records: ownFigures,
  planned: plannedTold,
  teamNext: teamNextTold,
  teamComing: teamComingTold,
  teamRanking: teamRankingTold,
  teamFastest: teamFastestTold,
  teamHurt: teamHurtTold,
  mateRecords: mateRecordsTold,
  mateBody: mateBodyTold,
  mateComing: mateComingTold,
  invited: invitedTold,
}

/** Null if there is nothing to calculate; then the script's own answers are used. */
export const tellFor = (teller: Teller, glance: Glance): string[] | null =>
  answers[teller](glance)?.map(spaced) ?? null
