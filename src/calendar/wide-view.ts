import { readStored, writeStored } from '@/lib/storage'

/** How a wide screen shows the week */
export type WideView = 'timeline' | 'strip'

export const WIDE_VIEWS: readonly { value: WideView; label: string }[] = [
  { value: 'timeline', label: '按时刻' },
  { value: 'strip', label: '按格子' },
]

const KEY = 'klvr.calendar.wide-view'

/** Stored as plain text instead of JSON, as in earlier versions */
export const storedWideView = (): WideView => (readStored(KEY) === 'strip' ? 'strip' : 'timeline')
export const storeWideView = (view: WideView) => writeStored(KEY, view)
