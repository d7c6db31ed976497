import type { EntryLoad } from '@/training/entries/entries'

const KINDS: Partial<Record<EntryLoad['kind'], string>> = {
  manual: '手动',
  hr: '心率',
  'unknown-method': '口径未知',
}

/** What a load is based on, if not on pace; otherwise empty */
export const loadKindText = ({ kind }: EntryLoad): string => KINDS[kind] ?? ''

/** 负荷 74, 负荷 31 心率 */
export function loadText(load: EntryLoad): string {
  if (load.kind === 'pending') return '负荷计算中…'
  return load.value === null ? '' : ['负荷', Math.round(load.value), loadKindText(load)].join(' ').trim()
}
