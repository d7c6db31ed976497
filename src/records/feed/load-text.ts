import type { EntryLoad } from '@/training/entries/entries'

const KINDS: Partial<Record<EntryLoad['kind'], string>> = {
  manual: ' 手动',
  hr: ' 心率',
  'unknown-method': ' 口径未知',
}

/** 负荷 74, with its kind where it can't be compared with the others */
export function loadText({ kind, value }: EntryLoad): string {
  if (kind === 'pending') return '负荷计算中…'
  return value === null ? '' : `负荷 ${value}${KINDS[kind] ?? ''}`
}
