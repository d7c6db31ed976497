import type { ShoeInput, RunningShoe } from '@/lib/api/shoes'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { toDateKey } from '@/lib/time'

export const SHOE_ERROR_TEXTS = {
  'shoe-not-found': '跑鞋不存在，请刷新',
  'shoe-name-invalid': '名称限 80 字以内',
  'shoe-retire-km-invalid': '换鞋里程限 50–5000 公里',
  'shoe-retired': '已退役，请先恢复再设默认',
  'shoe-activity-not-found': '未找到该训练',
  'shoe-activity-not-running': '仅跑步支持记鞋',
}

/** 12.3 or, from 100 on, 512 */
export function shoeKm(km: number | null | undefined): string {
  const run = positiveNumberOrNull(km) ?? 0
  const tenths = Math.round(run * 10) / 10
  return String(tenths < 100 ? tenths : Math.round(run))
}
export const formatShoeKm = (km: number | null | undefined): string => `${shoeKm(km)} 公里`

/** A shoe without a total counts as 0. */
export const totalKmOf = (shoes: readonly RunningShoe[]): number =>
  sumOf(shoes.map(({ totalKm }) => positiveNumberOrNull(totalKm) ?? 0))

// ---- Wear ----

type ShoeWear = 'none' | 'ok' | 'near' | 'over'
type Worn = Pick<RunningShoe, 'totalKm' | 'retireKm'>

export function shoeWearStatus({ totalKm, retireKm }: Worn): ShoeWear {
  if (!positiveNumberOrNull(retireKm)) return 'none'
  if (totalKm >= retireKm!) return 'over'
  return totalKm >= 0.9 * retireKm! ? 'near' : 'ok'
}

/** Due for a new pair, now or soon */
export const isDueForReplacement = (shoe: Worn): boolean => ['near', 'over'].includes(shoeWearStatus(shoe))

/** How much of `retireKm` has been run, 0 to 1; null without `retireKm` */
export const wearRatio = (shoe: Worn): number | null =>
  shoeWearStatus(shoe) === 'none' ? null : Math.min(1, Math.max(0, shoe.totalKm / shoe.retireKm!))

/** Remaining kilometres, or the advice to replace the shoe; empty without `retireKm` */
export function wearText(shoe: Worn): string {
  const { totalKm, retireKm } = shoe
  const left = Math.max(0, Math.round((retireKm ?? 0) - totalKm))
  const texts: Record<ShoeWear, string> = {
    none: '',
    over: `已超过 ${retireKm} 公里，建议换鞋`,
    near: `还剩 ${left} 公里到换鞋里程`,
    ok: `剩余约 ${left} 公里 · 目标 ${retireKm} km`,
  }
  return texts[shoeWearStatus(shoe)]
}

// ---- The form ----

/** The option for no `retireKm` */
const NEVER = 0
const RETIRE_KM_STEPS = Array.from({ length: 15 }, (_, step) => 300 + 50 * step)

/** `own` is the shoe's present value, which needn't be one of the steps. */
export const retireKmOptions = (own: number) =>
  [...new Set([NEVER, ...RETIRE_KM_STEPS, own])]
    .sort((a, b) => a - b)
    .map((km) => ({ value: km, label: km === NEVER ? '不设' : `${km} km` }))

interface ShoeForm {
  name: string
  /** Empty for none */
  startedOn: string
  retireKm: number
  makeDefault: boolean
}

export const newShoe = (isFirst: boolean): ShoeForm => ({
  name: '',
  startedOn: toDateKey(),
  retireKm: NEVER,
  makeDefault: isFirst,
})
export const formOfShoe = ({ name, startedOn, retireKm, defaultShoe }: RunningShoe): ShoeForm => ({
  name,
  startedOn: startedOn ?? '',
  retireKm: retireKm || NEVER,
  makeDefault: defaultShoe,
})
export const shoeInput = (form: ShoeForm): ShoeInput => ({
  ...form,
  name: form.name.trim(),
  startedOn: form.startedOn || null,
  retireKm: form.retireKm || null,
})
