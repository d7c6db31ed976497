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

/** An injury as its form edits it */
export interface InjuryForm extends InjuryChoices {
  region: InjuryRegion | null
  part: string
  /** Typed by the runner; takes precedence over `part` */
  ownPart: string
  side: string | null
  /** The whole site as the runner typed it, used unless `hasRegion` */
  ownSite: string
  status: InjuryPayload['status']
  painScore: number | null
  painWords: string
  diagnosis: string
  startedOn: DateKey
  note: string
}

/** What the fields are called when the runner is asked about changes made elsewhere */
export const FIELD_NAMES: Partial<Record<keyof InjuryForm, string>> = {
  region: '受伤部位',
  part: '受伤部位',
  ownSite: '受伤部位',
  status: '当前状态',
  painScore: '痛感',
  startedOn: '开始日期',
  note: '备注',
}

/** How the runner trains with the injury. It can't be marked as healed in this form. */
export const FORM_STATUS_CHOICES = INJURY_TRAINING_STATUSES.filter(({ value }) => value !== 'RECOVERED')

/** A site that is stored only as text gets a region if it is exactly the name of a spot on the body map. */
function siteFieldsOf({ bodySite = '', bodyRegion, bodyPart, side }: Partial<InjuryRecord>) {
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
    ...siteFieldsOf(initial),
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

// ---- The site ----

/** The site of a new injury, if it was known before the form opened */
export function initialSiteFields(initial: Partial<InjuryRecord>): Partial<InjuryForm> {
  if (initial.id || !initial.bodySite) return {}
  return { ownPart: '', ownSite: '', ...siteFieldsOf(initial) }
}

export const hasRegion = ({ region }: InjuryForm): boolean => region !== null && region !== 'OTHER'

const partOf = ({ ownPart, part }: InjuryForm) => ownPart.trim() || part

/** 左膝 · 髌腱; empty until a site is chosen or typed */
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

/** An injury has one site: pressing another spot replaces it, and pressing a chosen one removes that spot. */
export function toggleSpot(form: InjuryForm, spot: BodySpot) {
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

/** The description of the pain and the note are stored together, so each has the room that the other leaves. */
export const remainingNoteLength = (words: string, other: string, most = LONGEST_NOTE): number =>
  Math.max(
    words.length,
    Math.min(most, LONGEST_NOTE - (other.trim() ? other.trim().length + BETWEEN.length : 0)),
  )

/** Says why a field takes no more letters; undefined while there is room */
export const fullNoteText = (words: string, other: string): string | undefined =>
  remainingNoteLength(words, other) > words.length
    ? undefined
    : `已写满：痛感描述和备注一共最多 ${LONGEST_NOTE} 字`

/** If an earlier attempt to save got no answer, the stored note may begin with the description already. */
function noteWith(painWords: string, note: string): string {
  const isThere = note === painWords || note.startsWith(painWords + BETWEEN)
  return [isThere ? '' : painWords, note].filter(Boolean).join(BETWEEN).slice(0, LONGEST_NOTE)
}

export function injuryPayload(form: InjuryForm): InjuryPayload {
  const isInRegion = hasRegion(form)
  return {
    bodySite: siteOf(form).slice(0, 40),
    status: form.status,
    startedOn: form.startedOn || null,
    note: noteWith(form.painWords.trim(), form.note.trim()) || null,
    withProfile: true,
    bodyRegion: form.region,
    bodyPart: (isInRegion && partOf(form)) || null,
    side: isInRegion ? form.side : null,
    painScore: form.painScore,
    ...injuryChoices(form),
    diagnosis: (form.medical === 'SEEN' && form.diagnosis.trim()) || null,
  }
}
