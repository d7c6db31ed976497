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
import { guardPage } from '../leaving'
import { placesOfForms, useWrite, type Unanswered } from '../requests/write'
import { runnerId } from '../session'
import { toast } from '../toast'
import { usePanelMemory } from '../panels'

/** Work that is on the screen and nowhere else. */
export interface Unsaved<T = never> {
  isChanged: ComputedRef<boolean>
  /**
   * The write by which this is saved, with the options of every other. Success ends the form, and what was lost on the
   * way is looked for, also after a reload.
   */
  useWrite: typeof useWrite
  /** What was sent last, as long as nobody knows whether it arrived */
  lost: Ref<Unanswered | null>
  /** Whoever wants to leave waits for this, and is asked only if nothing comes of it; else it ends the form. */
  duringSave: <T>(save: Promise<T>) => Promise<T>
  /** This is what is stored now. */
  settle: (stored: T) => void
  /** Saved or given up: nothing waits any longer. */
  end: () => void
  /** Asks before what was typed is thrown away: for the form's own way out. */
  mayClose: () => true | Promise<boolean>
}

interface Kept<T> {
  typed: T
  /** What stood there before */
  over: T
  lost?: Unanswered | null
}

const KEEP_AFTER_MS = 300
const KEPT_NOTICE = 'kept-form'

const askToDiscard = () =>
  useConfirmDialog().confirm({
    title: '放弃这次修改？',
    description: '修改尚未保存。',
    confirmText: '放弃',
    cancelText: '继续编辑',
    variant: 'destructive',
  })

/**
 * Holds the page while something is unsaved, and keeps it on this device for whoever comes back to the same record
 * after a reload, a crash or an expired session. Forms take `useForm`; this serves editors whose state is their own.
 */
export function useUnsaved<T>({
  name,
  read,
  restore,
  hasMore = () => false,
  waits = false,
  days = 1,
  ask = askToDiscard,
  beginSave,
}: {
  /** What is edited, and which record of it. Null keeps nothing, for passwords, codes and keys. */
  name: string | null
  /** As JSON, whole */
  read: () => T
  restore: (typed: T, over: T) => void
  /** Something is on the screen that this device can't keep, such as a picked photo. */
  hasMore?: () => boolean
  /** Nobody asks: what was typed is there when the runner comes back to it. */
  waits?: boolean
  /** For how long it is kept */
  days?: number
  /** In place of the usual question */
  ask?: () => Promise<boolean>
  /** Called when a save begins. What it returns is called once everything is stored, and settles what was sent. */
  beginSave?: () => () => void
}): Unsaved<T> {
  const runner = runnerId.value
  const stored = ref(JSON.stringify(read()))
  const lost = shallowRef<Unanswered | null>(null)
  const text = computed(() => JSON.stringify(read()))
  const hasTyped = computed(() => text.value !== stored.value)
  const isChanged = computed(() => hasTyped.value || hasMore())
  const panel = usePanelMemory()

  // ---- What waits ----

  let timer: ReturnType<typeof setTimeout> | undefined
  function remember() {
    clearTimeout(timer)
    timer = undefined
    if (name === null) return
    if (!hasTyped.value && !lost.value) return drop()
    const kept = { typed: JSON.parse(text.value), over: JSON.parse(stored.value) }
    saveForRunner(name, { ...kept, lost: lost.value }, runner, days)
    panel.remember(days)
  }
  function drop() {
    if (name === null) return
    removeSaved(name, runner)
    panel.forget()
  }
  const rememberNow = () => timer !== undefined && remember()

  function takeUp({ typed, over, lost: sent = null }: Kept<T>) {
    // What is read may be the very state that is restored.
    const before = JSON.parse(stored.value) as T
    restore(typed, over)
    lost.value = sent
    function beginAnew() {
      restore(before, read())
      lost.value = null
    }
    if (!isChanged.value) return
    if (waits) return
    toast.info('接着上次没保存的内容', {
      id: KEPT_NOTICE,
      action: { label: '重新填', onClick: beginAnew },
    })
  }
  const kept = name === null ? undefined : (readSaved(name) as Kept<T> | undefined)
  if (kept) takeUp(kept)

  watch([text, lost], () => {
    timer ??= setTimeout(remember, KEEP_AFTER_MS)
  })
  globalThis.addEventListener?.('pagehide', rememberNow)

  // ---- Ways out ----

  const settle = (now: T) => {
    stored.value = JSON.stringify(now)
  }
  function end() {
    clearTimeout(timer)
    timer = undefined
    stored.value = text.value
    lost.value = null
    drop()
    if (kept) toast.dismiss(KEPT_NOTICE)
  }
  let saving: Promise<unknown> | null = null
  async function duringSave<T>(save: Promise<T>): Promise<T> {
    saving = save
    const settleSent = beginSave?.()
    try {
      const answer = await save
      if (answer) {
        end()
        settleSent?.()
        if (hasTyped.value) remember()
      }
      return answer
    } finally {
      saving = null
    }
  }
  let asking: Promise<boolean> | null = null
  function mayClose(): true | Promise<boolean> {
    if (saving) return saving.then(mayClose, mayClose)
    if (!isChanged.value) return true
    const asked = text.value
    asking ??= ask()
      .then((may) => {
        // What was typed since is more than was asked about.
        const isAnswer = may && asked === text.value
        if (isAnswer) end()
        return isAnswer
      })
      .finally(() => {
        asking = null
      })
    return asking
  }
  if (!waits) guardPage(mayClose)
  const scope = getCurrentScope()
  if (scope) {
    if (name !== null) placesOfForms.add(scope)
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
    settle,
    end,
    mayClose,
  }
}
