import { shallowRef, watch } from 'vue'
import { isActivityEntry, planEntryKey, type TrainingEntry } from '@/training/entries/entries'

/** The list's rows on the page: each names its entry in `data-record` and has one button that opens the entry. */

export const activityKey = (id: number) => `activity-${id}`
export const recordKey = (entry: TrainingEntry) =>
  isActivityEntry(entry) ? activityKey(entry.id) : planEntryKey(entry)

const keyWithin = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector)?.dataset.record : undefined
export const recordKeyAt = (target: EventTarget | null) => keyWithin(target, '[data-record]')
export const swipedKeyAt = (target: EventTarget | null) => keyWithin(target, '[data-record][data-swipes]')

const TRAY_REM = 12.75
export const trayWidth = () =>
  TRAY_REM * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)

const rowOf = (key: string) => document.querySelector<HTMLElement>(`[data-record="${key}"]`)

export const focusRow = (key: string, options?: FocusOptions) =>
  rowOf(key)?.querySelector<HTMLElement>('[data-open]')?.focus(options)

/** The next row, or for the last one the row before it */
export function neighbourKeyOf(key: string): string | undefined {
  const keys = Array.from(
    document.querySelectorAll<HTMLElement>('[data-record]'),
    ({ dataset }) => dataset.record,
  )
  const index = keys.indexOf(key)
  return keys[index + 1] ?? keys[index - 1]
}

export const isFocusLost = () => document.activeElement === document.body

/**
 * Moves the focus unless the runner has moved it elsewhere. A closing dialog still has the focus, so this waits until
 * the dialog is gone.
 */
export function moveLostFocus(focus: () => void) {
  if (isFocusLost()) focus()
  else if (document.activeElement?.closest('[aria-modal][data-state=closed]'))
    setTimeout(moveLostFocus, 50, focus)
}

/** The returned function names the row that gets the focus once another one is gone. */
export function useRowFocus(entries: () => readonly TrainingEntry[]) {
  const heir = shallowRef<{ of: string; key: string } | null>(null)
  watch(
    entries,
    () => {
      const { of, key } = heir.value ?? {}
      if (!of || !key || rowOf(of) || !rowOf(key)) return
      heir.value = null
      moveLostFocus(() => focusRow(key))
    },
    { flush: 'post' },
  )
  return (of: string, key: string | undefined) => {
    heir.value = key ? { of, key } : null
  }
}
