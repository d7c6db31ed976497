import { readStored, writeStored } from '@/lib/storage'

/** How a wide screen shows the week */
export type BodyView = 'timeline' | 'strip'

export const BODY_VIEWS: readonly { value: BodyView; label: string }[] = [
  { value: 'strip', label: '按格子' },
  { value: 'timeline', label: '按时刻' },
]

const KEY = 'klvr.calendar.wide-view'

/** Stored as plain text instead of JSON, as in earlier versions */
export const storedBodyView = (): BodyView => (readStored(KEY) === 'timeline' ? 'timeline' : 'strip')
export const storeBodyView = (view: BodyView) => writeStored(KEY, view)
