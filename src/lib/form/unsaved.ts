import {
  computed,
  getCurrentScope,
  onScopeDispose,
  ref,
  shallowRef,
  watch,
  type ComputedRef,
  type Ref,
} from 'vue'
import { useConfirmDialog } from '../confirm'
import { readSaved, removeSaved, saveForRunner } from '../runner-storage'
import { guardPage, keepPageWhile } from '../leaving'
import { formScopes, useWrite, type UnansweredWrite } from '../requests/write'
import { runnerId } from '../session'
import { toast } from '../toast'
import { usePanelMemory } from '../panels'
import { isSame } from './changes'
import { afterResult, lendFocus } from './focus'

/** Work that is on the screen and not saved yet */
export interface UnsavedWork<T = never> {
  isChanged: ComputedRef<boolean>
  /**
   * `useWrite` for saving this work, with the same options. Success ends the form. If an attempt got no answer, the
   * next one first calls `findSent`, even after a reload.
   */
  useWrite: typeof useWrite
  /** What was sent last, as long as nobody knows whether it arrived */
  lost: Ref<UnansweredWrite | null>
  /** Wraps a save: leaving waits for it, and only asks if something is still unsaved. */
  duringSave: <T>(save: Promise<T>) => Promise<T>
  /** Tells the form what is stored now. */
  markStored: (stored: T) => void
  /** Call it when the work was saved or given up: nothing of it stays on this device. */
  end: () => void
  /** Call it when a cancel button closes the form: asks before unsaved changes are thrown away. */
  mayClose: () => true | Promise<boolean>
}

interface SavedForm<T> {
  typed: T
  /** What was stored when `typed` was entered */
  over: T
  lost?: UnansweredWrite | null
  at?: number
}

const SAVE_AFTER_MS = 300
const DAY_MS = 24 * 3_600_000
const RESTORED_TOAST = 'kept-form'

const askToDiscard = () =>
  useConfirmDialog().confirm({
    title: '放弃这次修改？',
    description: '修改尚未保存。',
    confirmText: '放弃',
    cancelText: '继续编辑',
    variant: 'destructive',
  })

/**
 * Usually asks before the runner leaves unsaved work, and saves it on this device for when they come back to the same
 * record after a reload, a crash or an expired session. Forms use `useForm`; this is for editors with a state of their
 * own.
 */
export function useUnsavedWork<T>({
  name,
  read,
  restore,
  hasMore = () => false,
  keepsDraft = false,
  days = 1,
  ask = askToDiscard,
  onSaved,
}: {
  /**
   * What is edited, and which record (`note:7`). Null for passwords, codes and keys: then nothing is saved on the
   * device.
   */
  name: string | null
  /** Everything that is edited, as it can be stored in JSON */
  read: () => T
  restore: (typed: T, over: T) => void
  /** Whether there is something unsaved that this device can't store, such as a picked photo */
  hasMore?: () => boolean
  /** Leaving doesn't ask: what was typed is still there when the runner comes back. */
  keepsDraft?: boolean
  /** For how many days it is saved on the device */
  days?: number
  /** Asks whether to discard the changes, instead of the usual dialog */
  ask?: () => Promise<boolean>
  /** Called when a save has succeeded */
  onSaved?: () => void
}): UnsavedWork<T> {
  const runner = runnerId.value
  const stored = ref(JSON.stringify(read()))
  const lost = shallowRef<UnansweredWrite | null>(null)
  const text = computed(() => JSON.stringify(read()))
  const hasTyped = computed(() => !isSame(JSON.parse(text.value), JSON.parse(stored.value)))
  const isChanged = computed(() => hasTyped.value || hasMore())
  const panel = usePanelMemory()

  // ---- Saved on the device ----

  let timer: ReturnType<typeof setTimeout> | undefined
  let savedAt = Date.now()
  /** If the storage is full, what was typed is lost with the page. */
  const isSaved = ref(true)
  keepPageWhile(() => hasMore() || (!isSaved.value && hasTyped.value))
  function remember() {
    clearTimeout(timer)
    timer = undefined
    if (name === null) return
    if (!hasTyped.value && !lost.value) return drop()
    savedAt = Date.now()
    const kept = { typed: JSON.parse(text.value), over: JSON.parse(stored.value), at: savedAt }
    isSaved.value = saveForRunner(name, { ...kept, lost: lost.value }, runner, days)
    panel.remember(days)
  }
  function drop() {
    if (name === null) return
    removeSaved(name, runner)
    panel.forget()
  }
  const savedCopy = () => (name === null ? undefined : (readSaved(name, runner) as SavedForm<T> | undefined))
  /**
   * For a form that goes away. Text that has long been on the screen is saved again, because its copy expires. If the
   * copy is missing earlier, another tab has saved the form; if it is newer, somebody goes on writing there.
   */
  function rememberNow() {
    const copy = savedCopy()
    const age = (Date.now() - savedAt) / DAY_MS
    const isDue = copy ? copy.at === savedAt && age > days / 2 : age > days
    if (timer !== undefined || (isDue && hasTyped.value)) remember()
  }

  function restoreSaved({ typed, over, lost: sent = null, at = savedAt }: SavedForm<T>) {
    savedAt = at
    // A copy, because `restore` may change the object that `read` returns
    const before = JSON.parse(stored.value) as T
    restore(typed, over)
    lost.value = sent
    function beginAnew() {
      restore(before, read())
      lost.value = null
    }
    if (!isChanged.value) return
    if (keepsDraft) return
    toast.info('接着上次没保存的内容', {
      id: RESTORED_TOAST,
      action: { label: '重新填', onClick: beginAnew },
    })
  }
  const kept = savedCopy()
  if (kept) restoreSaved(kept)

  watch([text, lost], () => {
    timer ??= setTimeout(remember, SAVE_AFTER_MS)
  })
  globalThis.addEventListener?.('pagehide', rememberNow)

  // ---- Leaving and saving ----

  const markStored = (now: T) => {
    stored.value = JSON.stringify(now)
  }
  function end() {
    clearTimeout(timer)
    timer = undefined
    stored.value = text.value
    lost.value = null
    drop()
    if (kept) toast.dismiss(RESTORED_TOAST)
  }
  let saving: Promise<unknown> | null = null
  async function duringSave<T>(save: Promise<T>): Promise<T> {
    saving = save
    void lendFocus(save)
    try {
      const answer = await save
      if (answer) {
        end()
        onSaved?.()
        if (hasTyped.value) remember()
      }
      return answer
    } finally {
      saving = null
    }
  }
  let asking: Promise<boolean> | null = null
  function mayClose(): true | Promise<boolean> {
    if (saving) return saving.then(afterResult, afterResult).then(mayClose)
    if (!isChanged.value) return true
    const asked = text.value
    asking ??= ask()
      .then((may) => {
        // If more was typed meanwhile, the answer no longer counts.
        const isAnswer = may && asked === text.value
        if (isAnswer) end()
        return isAnswer
      })
      .finally(() => {
        asking = null
      })
    return asking
  }
  if (!keepsDraft) guardPage(mayClose)
  const scope = getCurrentScope()
  if (scope) {
    if (name !== null) formScopes.add(scope)
    onScopeDispose(() => {
      globalThis.removeEventListener?.('pagehide', rememberNow)
      rememberNow()
    })
  }

  return {
    isChanged,
    useWrite: (send, options) => useWrite(send, options, { lost, duringSave }),
    lost,
    duringSave,
    markStored,
    end,
    mayClose,
  }
}
