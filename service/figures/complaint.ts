import { daysBetween, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { AllowedTraining } from '../../src/training/body/injury.ts'
import { injuriesOf, isSameSite } from '../body/injuries.ts'
import { memoize, type Glance } from './glance.ts'
import { WAYS_BACK, type WayBack } from './ways-back.ts'

/**
 * What runners complain of to the coach, and when it is over.
 *
 * Words only add a complaint. It is over after some days, with a newer record of the injury, or with an answer on its
 * question card. Nothing that a runner types makes it milder. The coach's README has a table of who may run again when.
 */

interface Rules {
  /** The question card that ends it */
  card: 'safe' | 'doctor' | 'well' | 'ill'
  /** How many days it lasts without an answer on the card. What a doctor has to see lasts until there is one. */
  days: number | null
  /** How much training is allowed until then */
  allowed: AllowedTraining
  /** How training grows after it */
  wayBack: WayBack
}

/** The most serious first. Each is named after the script that the runner hears until it is over. */
export const TROUBLES = {
  'danger-life': { card: 'safe', days: null, allowed: 'nothing', wayBack: 'dayOff' },
  'until-emergency': { card: 'doctor', days: null, allowed: 'nothing', wayBack: 'illness' },
  'until-seen': { card: 'doctor', days: null, allowed: 'nothing', wayBack: 'illness' },
  // Often misheard: 医生说别喝酒
  'doctor-said': { card: 'doctor', days: null, allowed: 'nothing', wayBack: 'dayOff' },
  'until-well': { card: 'well', days: 7, allowed: 'nothing', wayBack: 'illness' },
  'while-lame': { card: 'well', days: 14, allowed: 'nothing', wayBack: 'rest' },
  'while-ill': { card: 'ill', days: 7, allowed: 'nothing', wayBack: 'illness' },
  // A swelling, or strong pain. The runner may still swim.
  'while-stopped': { card: 'well', days: 14, allowed: 'no-run', wayBack: 'rest' },
  // Other pain: 先歇两天
  'while-hurting': { card: 'well', days: 2, allowed: 'no-run', wayBack: 'lessTraining' },
  'for-today': { card: 'well', days: 1, allowed: 'nothing', wayBack: 'dayOff' },
} satisfies Record<string, Rules>
export type Trouble = keyof typeof TROUBLES

const GRAVITY = Object.keys(TROUBLES)
const byGravity = (one: { trouble: Trouble }, other: { trouble: Trouble }): number =>
  GRAVITY.indexOf(one.trouble) - GRAVITY.indexOf(other.trouble)
export const worstFirst = <One extends { trouble: Trouble }>(all: readonly One[]): One[] =>
  [...all].sort(byGravity)
export const isTrouble = (scriptId: string | undefined): scriptId is Trouble =>
  GRAVITY.includes(scriptId ?? '')

export interface Complaint {
  trouble: Trouble
  /** The id of the script that answered it */
  script: string
  /** What the runner said */
  said: string
  /** Where it hurts: 左脚踝 */
  site: string | null
  at: number
  from: DateKey
  /** The first day on which training may grow again; null while only an answer on the card can end it */
  over: DateKey | null
  wayBack: WayBack
  /** An answer has ended it, so the coach doesn't ask any more once it is over. */
  isSettled: boolean
}

export const needsDoctor = (trouble: Trouble): boolean => TROUBLES[trouble].days === null

/** How long a trouble lasts from today if nobody answers the card, and what follows */
export function lasting(trouble: Trouble, today: DateKey) {
  const { days, wayBack } = TROUBLES[trouble] as Rules
  return { over: days === null ? null : shiftDateKey(today, days), wayBack, isSettled: false }
}

// ---- Records of injuries ----

const DAY_MS = 24 * 3600_000

/**
 * A newer record of the same site counts instead, unless a doctor has to see it. The coach's own card leads to a record,
 * so during the two days of rest that he advises, only 已恢复 counts.
 */
function hasNewerRecord({ world, userId }: Glance, { trouble, site: bodySite, at }: Complaint): boolean {
  if (!bodySite || needsDoctor(trouble)) return false
  const rested = at + TROUBLES['while-hurting'].days * DAY_MS
  return injuriesOf(world, userId)
    .filter((one) => isSameSite({ bodySite }, one))
    .flatMap(({ events }) => events)
    .filter(({ kind, toStatus }) => toStatus || kind === 'CHECKIN')
    .some(({ createdAt, toStatus }) => Date.parse(createdAt!) > (toStatus === 'RECOVERED' ? at : rested))
}

// ---- What counts ----

/** Whether it still rules out running */
export const isLasting = ({ over }: Complaint, { today }: Glance): boolean => !over || over > today

/**
 * All that limits training, or did so a while ago: first what still rules out running, then the most serious, then the
 * newest
 */
export const complaintsOf = memoize((glance): readonly Complaint[] => {
  // The day after, 现在就去急诊 is out of place.
  const isPast = ({ trouble, from }: Complaint) => trouble === 'until-emergency' && from < glance.today
  return glance.complaints
    .filter((one) => !hasNewerRecord(glance, one))
    .map((one): Complaint => (isPast(one) ? { ...one, trouble: 'until-seen' } : one))
    .sort(
      (one, other) =>
        Number(isLasting(other, glance)) - Number(isLasting(one, glance)) ||
        byGravity(one, other) ||
        other.at - one.at,
    )
})

/** What the coach still asks about: it rules out running, or at least hard runs, and no answer has ended it. */
export const openComplaints = memoize((glance): readonly Complaint[] =>
  complaintsOf(glance).filter(
    (one) =>
      isLasting(one, glance) ||
      (!one.isSettled && daysBetween(one.over!, glance.today) < WAYS_BACK[one.wayBack].easyDays),
  ),
)

/** What the coach asks about first */
export const complaintMeant = (glance: Glance): Complaint | undefined => openComplaints(glance)[0]

/** What rules out all training. The runner hears about it before anything that may lead to running. */
export function complaintToWarnOf(glance: Glance): Complaint | undefined {
  const meant = complaintMeant(glance)
  return meant && isLasting(meant, glance) && TROUBLES[meant.trouble].allowed === 'nothing'
    ? meant
    : undefined
}
