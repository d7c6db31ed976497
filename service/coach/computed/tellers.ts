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

/** What needs no text of its own: it is reckoned from the records, the calendar or the team. */

const told: Record<Teller, (glance: Glance) => string[] | null> = {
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

/** Null where there is nothing to reckon: then the script's texts hold. */
export const tellFor = (teller: Teller, glance: Glance): string[] | null =>
  told[teller](glance)?.map(spaced) ?? null
