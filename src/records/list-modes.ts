/*
 * Defines the views of the records and keeps the chosen one in storage, under one key for reading
 * and writing.
 */
import { readStored, writeStored } from '@/lib/storage'

export type ViewMode = 'timeline' | 'shelf' | 'list'

export const VIEW_MODES: readonly { value: ViewMode; label: string }[] = [
  { value: 'timeline', label: '时间线' },
  { value: 'shelf', label: '卡片' },
  { value: 'list', label: '列表' },
]

const VIEW_MODE_KEY = 'klvr.records.view.v1'

/** Stored as plain text, not JSON, as in earlier versions */
export function storedViewMode(): ViewMode {
  // Anything unknown or absent becomes the timeline, so callers get a valid mode.
  const stored = readStored(VIEW_MODE_KEY)
  return stored === 'shelf' || stored === 'list' ? stored : 'timeline'
}

export const storeViewMode = (mode: ViewMode) => writeStored(VIEW_MODE_KEY, mode)
