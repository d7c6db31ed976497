import { randomUUID } from 'node:crypto'
import { injurySpots } from '../../src/training/body/sites.ts'
import { isSamePlace } from '../body/injuries.ts'
import { injuryStatusLabel } from '../../src/training/body/injury.ts'
import { openInjuries } from './figures/body.ts'
import type { Glance } from './glance.ts'
import { withoutDays } from './question.ts'

/** What the coach hands over about an injury: a new one, or what has changed with one */

const PLACE =
  /(左|右|两边|双)?(侧|边|脚|腿)*(膝盖?|跟腱|脚踝|脚底|足底|脚背|脚跟|脚掌|小腿|大腿|胫骨|髋|胯|腰|背|腘绳肌|臀|脚趾)(外侧|内侧|前面|后面|下面)?/

/** 左跟腱 in 我左脚跟腱早上紧 */
export function placeNamed(question: string): string | null {
  const [, side = '', , place, part = ''] = PLACE.exec(question) ?? []
  const bodySite = place && side + place + part
  return bodySite && injurySpots({ bodySite }).length ? bodySite : null
}

const ofPlace = (glance: Glance) => {
  const bodySite = placeNamed(glance.question)
  return openInjuries(glance).find((injury) => bodySite && isSamePlace({ bodySite }, injury))
}
/** Another place than those that hurt already */
export const hurtsElsewhere = (glance: Glance) => placeNamed(glance.question) !== null && !ofPlace(glance)

const told = ({ question }: Glance) => withoutDays(question).trim().slice(0, 200)

export const draftInjury = (glance: Glance) => ({
  status: 'draft',
  draftKind: 'injury',
  draftId: randomUUID(),
  action: 'CREATE',
  changes: { bodySite: placeNamed(glance.question), status: 'REDUCED', note: told(glance) },
})

export function draftInjuryChange(glance: Glance) {
  const { id, bodySite, status, startedOn, note } = ofPlace(glance) ?? openInjuries(glance)[0]!
  const isBetter = /不疼了|好多了|没事了/.test(glance.question) && status !== 'NORMAL'
  return {
    status: 'draft',
    draftKind: 'injury',
    draftId: randomUUID(),
    action: 'UPDATE',
    injuryId: id,
    changes: {
      ...(isBetter && { status: 'NORMAL', statusLabel: injuryStatusLabel('NORMAL') }),
      text: told(glance),
    },
    current: { bodySite, status, statusLabel: injuryStatusLabel(status), startedOn, note },
  }
}
