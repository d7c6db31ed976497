/*
 * Keeps the export settings in device storage and offers them as writable refs. What was stored is
 * checked against the current choices before use, so an outdated or damaged value falls back to a
 * default or is dropped. Layout and style share one stored record, while the theme and the label
 * edits have their own.
 */
import { computed, type Ref } from 'vue'
import { isRecord } from '@/lib/checks'
import { useStored } from '@/lib/storage'
import { INTENSITY_DOMAINS } from '@/training/entries/activity-entries'
import type { LabelEdits } from '../content/done'
import { LAYOUTS, POSTER_STYLES, type Layout, type PageLook, type PosterStyle } from '../pages/layouts'

/** The settings for exports that this device remembers */

const oneOf = <T extends string>(choices: readonly { value: T }[], value: unknown): T | undefined =>
  choices.find((choice) => choice.value === value)?.value

export const THEMES = [
  { value: 'auto', label: '跟随设备' },
  { value: 'light', label: '浅色' },
  { value: 'dark', label: '深色' },
] as const satisfies readonly { value: PageLook['theme']; label: string }[]

/**
 * Setting a field replaces the whole record with a copy, so the other field is kept: a new style
 * leaves format as it was.
 */
const fieldOf = <T extends object, Key extends keyof T>(record: Ref<T>, key: Key) =>
  computed<T[Key]>({
    get: () => record.value[key],
    set: (value) => (record.value = { ...record.value, [key]: value }),
  })

export function usePageChoices() {
  const view = useStored<{ format?: Layout; style: PosterStyle }>('klvr.calendarExport.view.v1', (stored) => {
    const { format, style } = isRecord(stored) ? stored : {}
    return { format: oneOf(LAYOUTS, format), style: oneOf(POSTER_STYLES, style) ?? 'journal' }
  })
  const themes = useStored<{ html: PageLook['theme'] }>('klvr.calendarExport.theme.v1', (stored) => ({
    html: oneOf(THEMES, isRecord(stored) && stored.html) ?? 'auto',
  }))
  return {
    /** The layout; if undefined, it depends on the chosen days */
    favourite: fieldOf(view, 'format'),
    style: fieldOf(view, 'style'),
    theme: fieldOf(themes, 'html'),
  }
}

/**
 * Edits are checked one by one, so a bad one doesn't discard the rest. hasOwn keeps inherited
 * names such as toString from passing as labels.
 */
export const useLabelEdits = () =>
  useStored<LabelEdits>('klvr.calendarExport.labelEdits.v1', (stored) =>
    Object.fromEntries(
      Object.entries(isRecord(stored) ? stored : {}).filter(
        (edit): edit is [string, string] =>
          typeof edit[1] === 'string' && Object.hasOwn(INTENSITY_DOMAINS, edit[1]),
      ),
    ),
  )
