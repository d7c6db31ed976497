import { reactive } from 'vue'
import { useConfirmDialog } from '../confirm'
import { changedFields, conflictingFields, isSame, mergeFields } from './changes'
import { useUnsavedWork, type UnsavedWork } from './unsaved'

/** Asks whether to overwrite fields that were also changed by somebody else or on another device. */
export const askToOverwrite = (names: readonly (string | undefined)[]) => {
  const known = [...new Set(names.filter(Boolean))]
  const what = known.length ? `「${known.join('」「')}」` : '这条记录'
  return useConfirmDialog().confirm({
    title: '别处也改过',
    description: `${what}刚才也被改过，用这里写的吗？`,
    confirmText: '用这里的',
    cancelText: '先不保存',
  })
}

export interface Form<T extends object> extends UnsavedWork<T> {
  /** What the fields show */
  values: T
  /** The fields that differ from what is stored */
  changed: () => (keyof T)[]
  /** Takes over the record as it is stored now, except for what was typed. */
  follow: (stored: T) => void
  /**
   * Call it before saving, with the record's latest state. If the same fields were changed elsewhere, it asks whether
   * to overwrite them. Returns false, and changes nothing, if the runner doesn't want that.
   */
  resolveConflicts: (stored: T, labels?: Partial<Record<keyof T, string>>) => Promise<boolean>
  /** Starts again, with another record or the same one */
  restart: (stored: T) => void
}

/**
 * A form that knows whether it was changed, and usually asks before changes are lost. What was typed is saved on this
 * device for `days`, one by default. After a reload, a crash or an expired session, the same runner finds it again in the
 * same record. `name` says what is edited, and which record (`injury:12`); null for passwords, codes and keys.
 *
 * Save the form with `form.useWrite`, and make its fields `inert` meanwhile: once it is saved, everything in it counts as
 * saved. Only comments accept text while they are being sent.
 */
export function useForm<T extends object>(
  name: string | null,
  stored: T,
  {
    merge = mergeFields,
    given = {},
    keptAfterSave = [],
    ...options
  }: Pick<Parameters<typeof useUnsavedWork<T>>[0], 'hasMore' | 'keepsDraft' | 'days' | 'ask'> & {
    /**
     * Values that the form is opened with, such as a place and a time. If any of them is new, all of them replace what
     * was typed before, so that a new place doesn't come with the old time.
     */
    given?: Partial<T>
    /** Fields that keep their values for the next record, once this one is saved */
    keptAfterSave?: readonly (keyof T)[]
    /** How typed values are merged with a record that changed elsewhere; by default field by field */
    merge?: (typed: T, before: T, now: T) => T
  } = {},
): Form<T> {
  const copy = (values: T) => JSON.parse(JSON.stringify(values)) as T
  const opening = { ...stored, ...given }
  const values = reactive(copy(opening)) as T
  let before = copy(opening)
  const put = (next: T) => Object.assign(values, copy(next))

  const unsaved = useUnsavedWork<T>({
    name,
    read: () => values,
    restore(typed, over) {
      const fields = Object.keys(given) as (keyof T)[]
      const isNew = fields.some((field) => !isSame(given[field], over[field]))
      // The record may have changed since `typed` was saved.
      put({ ...merge(typed, over, before), ...(isNew && given) })
    },
    onSaved() {
      before = copy(keptAfterSave.length ? stored : values)
      unsaved.markStored(before)
      if (!keptAfterSave.length) return
      const kept = Object.fromEntries(keptAfterSave.map((field) => [field, values[field]]))
      put({ ...stored, ...kept })
    },
    ...options,
  })

  /** Half-typed values stay the same objects, or their fields would lose the input. */
  function follow(now: T) {
    const merged = merge(values, before, now)
    before = copy(now)
    Object.assign(values, merged)
    unsaved.markStored(before)
  }

  return {
    ...unsaved,
    values,
    changed: () => changedFields(values, before),
    follow,
    async resolveConflicts(now, labels = {}) {
      const merged = merge(values, before, now)
      const conflicts = conflictingFields(values, before, now).filter((field) =>
        isSame(merged[field], values[field]),
      )
      const isMine = !conflicts.length || (await askToOverwrite(conflicts.map((field) => labels[field])))
      if (isMine) follow(now)
      return isMine
    },
    restart(now) {
      before = copy(now)
      put(now)
      unsaved.end()
    },
  }
}
