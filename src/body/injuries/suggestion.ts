import type { InjuryStatus, InjurySuggestion } from '@/lib/api/injuries'

/** 左膝疼痛影响训练 */
export function injurySuggestionHeadline({ bodySite, reason, painDates }: InjurySuggestion): string {
  const site = bodySite || '这次'
  if (reason === 'IMPACT') return `${site}疼痛影响训练`
  if (reason === 'SEVERE') return `${site}疼痛明显`
  return `${site}两周第 ${painDates?.length ?? 3} 次疼`
}

interface StatusQuestion {
  text: string
  yes: string
  no: string
  /** The injury's status after a yes */
  status: InjuryStatus
}

/** Asks whether an injury's status is still right; null for other suggestions. */
export function injuryStatusQuestion({ kind, bodySite }: InjurySuggestion): StatusQuestion | null {
  if (kind === 'RESUME')
    return {
      text: `已复跑，「${bodySite}」仍为停练`,
      yes: '改为减量',
      no: '先不改',
      status: 'REDUCED',
    }
  if (kind === 'RECOVER')
    return {
      text: `「${bodySite}」连续 3 次不疼`,
      yes: '标为已恢复',
      no: '还没好',
      status: 'RECOVERED',
    }
  return null
}
