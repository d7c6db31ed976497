import type { InjuryChoices, InjuryPayload, InjuryRecord, InjuryStatus } from '@/lib/api/injuries'
import type { DateKey } from '@/lib/time'
import {
  formatInjurySite,
  INJURY_TRAINING_STATUSES,
  injuryChoices,
  type InjuryRegion,
} from '@/training/body/injury'
import { isSameSpot, spotName, spotSite, type BodySpot } from '@/training/body/spots'
import { injurySpots } from '@/training/body/sites'

/** An injury while the runner writes it down. */
export interface InjuryForm extends InjuryChoices {
  region: InjuryRegion | null
  part: string
  /** In the runner's own words; goes before `part` */
  ownPart: string
  side: string | null
  /** For a place that no region has */
  ownSite: string
  status: InjuryPayload['status']
  painScore: number | null
  painWords: string
  diagnosis: string
  startedOn: DateKey
  note: string
}

/** What the runner reads when a field was changed elsewhere, too */
export const FIELD_NAMES: Partial<Record<keyof InjuryForm, string>> = {
  region: '受伤部位',
  part: '受伤部位',
  ownSite: '受伤部位',
  status: '当前状态',
  painScore: '痛感',
  startedOn: '开始日期',
  note: '备注',
}

/** How the runner trains with it; that it has healed is said elsewhere. */
export const FORM_STATUS_CHOICES = INJURY_TRAINING_STATUSES.filter(({ value }) => value !== 'RECOVERED')

/** Words alone are found on the map when it tells the same by them. */
function placeOf({ bodySite = '', bodyRegion, bodyPart, side }: Partial<InjuryRecord>) {
  if (bodyRegion) return { region: bodyRegion as InjuryRegion, part: bodyPart ?? '', side: side ?? null }
  const [spot, other] = injurySpots({ bodySite })
  if (spot && !other && [spotName(spot), spotSite(spot)].includes(bodySite))
    return { region: spot.region, part: spot.part ?? '', side: spot.side }
  return { region: bodySite ? ('OTHER' as const) : null, part: '', side: side ?? null, ownSite: bodySite }
}

export function injuryForm(initial: Partial<InjuryRecord>, today: DateKey): InjuryForm {
  const isOpen = (status?: InjuryStatus): status is InjuryPayload['status'] =>
    Boolean(status) && status !== 'RECOVERED'
  return {
    ownSite: initial.bodyRegion === 'OTHER' ? (initial.bodySite ?? '') : '',
    ...placeOf(initial),
    ownPart: '',
    status: isOpen(initial.status) ? initial.status : 'REDUCED',
    painScore: initial.painScore ?? null,
    painWords: '',
    ...injuryChoices(initial),
    diagnosis: initial.diagnosis ?? '',
    startedOn: initial.startedOn ?? today,
    note: initial.note ?? '',
  }
}

// ---- The place ----

/** Where a new one is, if that was pressed or told before its form opened */
export function givenPlace(initial: Partial<InjuryRecord>): Partial<InjuryForm> {
  if (initial.id || !initial.bodySite) return {}
  return { ownPart: '', ownSite: '', ...placeOf(initial) }
}

export const hasRegion = ({ region }: InjuryForm): boolean => region !== null && region !== 'OTHER'

const partOf = ({ ownPart, part }: InjuryForm) => ownPart.trim() || part

/** 左膝 · 髌腱; empty while nothing is chosen. */
export const siteOf = (form: InjuryForm): string =>
  hasRegion(form) ? formatInjurySite(form.region, partOf(form), form.side) : form.ownSite.trim()

export function chooseRegion(form: InjuryForm, region: InjuryRegion | null) {
  form.region = region
  form.part = form.ownPart = ''
}

export function choosePart(form: InjuryForm, part: string | null) {
  form.part = part ?? ''
  form.ownPart = ''
}

export function formSpots(form: InjuryForm): BodySpot[] {
  const { region, side } = form
  return injurySpots({ bodySite: siteOf(form), bodyRegion: region, bodyPart: partOf(form), side })
}

/** An injury has one place: another spot takes over, and a second press takes it back. */
export function pressSpot(form: InjuryForm, spot: BodySpot) {
  const chosen = formSpots(form)
  const others = chosen.filter((other) => !isSameSpot(other, spot))
  const [remaining] = others.length < chosen.length ? others : [spot]
  chooseRegion(form, remaining?.region ?? null)
  form.part = remaining?.part ?? ''
  form.side = remaining?.side ?? null
}

// ---- What is sent ----

const LONGEST_NOTE = 200
const BETWEEN = '；'

/** Both go into the note, so each has the room that the other leaves. */
export const roomFor = (words: string, other: string, most = LONGEST_NOTE): number =>
  Math.max(
    words.length,
    Math.min(most, LONGEST_NOTE - (other.trim() ? other.trim().length + BETWEEN.length : 0)),
  )

export function injuryPayload(form: InjuryForm): InjuryPayload {
  const isPlaced = hasRegion(form)
  return {
    bodySite: siteOf(form).slice(0, 40),
    status: form.status,
    startedOn: form.startedOn || null,
    note:
      [form.painWords.trim(), form.note.trim()].filter(Boolean).join(BETWEEN).slice(0, LONGEST_NOTE) || null,
    withProfile: true,
    bodyRegion: form.region,
    bodyPart: (isPlaced && partOf(form)) || null,
    side: isPlaced ? form.side : null,
    painScore: form.painScore,
    ...injuryChoices(form),
    diagnosis: (form.medical === 'SEEN' && form.diagnosis.trim()) || null,
  }
}
