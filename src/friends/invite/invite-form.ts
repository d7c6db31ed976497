import { momentMillis, shiftDateKey, weekdayIndex, type DateKey } from '@/lib/time'
import { parseTypedNumber } from '@/lib/typed-text'
import type { RunSlot } from '@/talk/run-together'
import type { OutgoingMessage } from '@/talk/sending/outgoing'

/** When, where and how far to run together, as typed */
export interface InviteForm {
  day: DateKey
  time: string
  place: string
  distance: string
  note: string
}

const SATURDAY = 5

/** The most likely days. A day with two names is listed once: as 明天, not 周六. */
export function quickDays(today: DateKey): { value: DateKey; label: string }[] {
  const toSaturday = (SATURDAY - weekdayIndex(today) + 7) % 7
  const saturday = shiftDateKey(today, toSaturday || 7)
  // On a Saturday, next weekend is called 下周六 and 下周日, because tomorrow is a Sunday, too.
  const next = toSaturday ? '' : '下'
  const days = [
    { value: shiftDateKey(today, 1), label: '明天' },
    { value: shiftDateKey(today, 2), label: '后天' },
    { value: saturday, label: `${next}周六` },
    { value: shiftDateKey(saturday, 1), label: `${next}周日` },
  ]
  return days.filter(({ value }, index) => days.findIndex((day) => day.value === value) === index)
}

export const newInviteForm = (today: DateKey, slot: RunSlot | null): InviteForm => ({
  day: slot?.day ?? shiftDateKey(today, 1),
  time: slot?.time ?? '06:30',
  place: slot?.place ?? '',
  distance: slot?.distanceKm ? String(slot.distanceKm) : '',
  note: '',
})

const FARTHEST_KM = 300
const momentOf = ({ day, time }: InviteForm) => (day && time ? momentMillis(`${day}T${time}`) : NaN)

/** Empty if nothing is wrong */
export function inviteProblem(form: InviteForm, now: number = Date.now()): string {
  const at = momentOf(form)
  if (Number.isNaN(at)) return '请选择日期和时间'
  if (at < now) return '时间须晚于当前'
  const km = parseTypedNumber(form.distance)
  return !form.distance.trim() || (km > 0 && km <= FARTHEST_KM) ? '' : '距离需在 0–300 公里间'
}

export function inviteOf(form: InviteForm): OutgoingMessage {
  const [place, body] = [form.place, form.note].map((text) => text.trim())
  const fields = {
    inviteAt: new Date(momentOf(form)).toISOString(),
    invitePlace: place || undefined,
    inviteDistanceKm: parseTypedNumber(form.distance) || undefined,
    body: body || undefined,
  }
  return { kind: 'RUN_INVITE', fields, shown: fields }
}
