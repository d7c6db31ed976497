import { computed, getCurrentScope, ref, shallowRef, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import { useConfirmDialog } from '../confirm'
import { toast } from '../toast'
import { dataOf, EMPTY_ANSWER, RefusedError, unwrapEnvelope, type ApiEnvelope } from './envelope'
import { resolveErrorText, type ErrorTexts } from './errors'
import { invalidate } from './read'
import { isCanceled } from './request-error'
import { suppressNetworkToast, toastFailure, wait } from './transport'
import { mayHaveArrived } from './unanswered'

/** `isDone` for a removal from a list that can be read */
export const isRemovedFrom =
  (list: () => Promise<ApiEnvelope<readonly { id: number }[]>>) =>
  async ([id]: readonly [number, ...unknown[]]) =>
    !(await dataOf(list())).some((one) => one.id === id)

interface Entry {
  id: number | string
}

/** What was sent, as long as nobody knows whether it arrived */
export interface UnansweredWrite {
  /** Files are replaced by their name, size and time. */
  sent: readonly unknown[]
  /** The ids of the records that existed before it was sent; null if they weren't known */
  known: readonly Entry['id'][] | null
}

/**
 * Files can't be stored, but can be recognised by these three. The time is needed because correcting one digit in a
 * file changes neither its name nor its size.
 */
const withoutFiles = (sent: readonly unknown[]) =>
  sent.map((part) => {
    if (!(part instanceof File)) return part
    const { name, size, lastModified } = part
    return { name, size, lastModified }
  })

/** For how long a record is looked for after a lost answer. After that, the next press looks again. */
const FIND_MS = 5000

const askForAnother = (isGuess: boolean) =>
  useConfirmDialog().confirm({
    title: '再存一条？',
    description: isGuess
      ? '已经有一条一模一样的，可能刚才已经存上了。'
      : '刚才那条已经存上了，要改就在那条里改。',
    confirmText: '再存一条',
    cancelText: '先不存',
  })

// With `[] |`, the compiler infers a tuple for the parameters, not an array.
interface WriteOptions<Input extends [] | unknown[], Answer> {
  /** The text for a failure that has none of its own: 保存失败 */
  failed: string
  /** This write's own texts for error codes */
  texts?: MaybeRefOrGetter<ErrorTexts>
  /**
   * The cache keys of what the write changes, which is then read again. For training, `invalidateTraining(…)` stands in
   * place of a key.
   */
  touches?: (answer: Answer, ...input: Input) => readonly (readonly unknown[] | Promise<unknown>)[]
  /** The caller reports the failure itself, so no toast does, unless it belongs to a form that is gone by then. */
  quiet?: MaybeRefOrGetter<boolean>
  /** For rows of a list: a write may begin while another one is being sent. */
  parallel?: boolean
  /**
   * The answer must contain the record, or the write has failed. A string is the code for that failure, if it has its
   * own text.
   */
  needsRecord?: true | string
  /**
   * For a removal that may be answered without a body: looks whether it was done. Without `isDone`, such an answer
   * counts as a failure.
   */
  isDone?: (input: NoInfer<Input>) => Promise<boolean>
  /**
   * For changes of a record: reads it as it is now, and returns what to send instead, so that changes from elsewhere
   * aren't lost. Null sends nothing.
   */
  overLatest?: (...input: Input) => Promise<Input | null>
  /**
   * For writes that mustn't happen twice, such as a new record: if one fails but may have arrived, looks for the result
   * and returns it as the missing answer. Must only read. `isNew` is false for the records in `known`.
   */
  findSent?: (
    sent: NoInfer<Input>,
    isNew: (one: Entry) => boolean,
  ) => Promise<ApiEnvelope<NoInfer<Answer>> | false | null | undefined>
  /**
   * The records that exist before sending. If they aren't known, the runner is asked before a similar record counts as
   * the new one.
   */
  known?: () => readonly Entry[] | null | undefined
  /** For a failure that calls for more than a text */
  onFailed?: (failure: unknown, ...input: Input) => unknown
}

/** What a form passes to its own write */
interface OwningForm {
  lost: Ref<UnansweredWrite | null>
  duringSave: <T>(save: Promise<T>) => Promise<T>
}

/** The scopes of components with a form whose text is kept on the device */
export const formScopes = new WeakSet<object>()
function refuseStray(isForForm: boolean) {
  const place = getCurrentScope()
  if (isForForm || !place || !formScopes.has(place)) return
  throw new Error('What is typed in a form is created by its own write: form.useWrite(…)')
}

/**
 * One change at the service. While it is being sent, a second press does nothing, unless `parallel` is set. A refusal
 * counts as a failure. Forms are saved with `form.useWrite`, which passes the third parameter.
 */
export function useWrite<Input extends [] | unknown[], Answer>(
  send: (...input: Input) => Promise<ApiEnvelope<Answer>>,
  {
    failed,
    texts,
    touches,
    quiet,
    parallel,
    needsRecord,
    isDone,
    overLatest,
    findSent,
    known,
    onFailed,
  }: WriteOptions<Input, Answer>,
  form?: OwningForm,
) {
  if (import.meta.env.DEV && findSent) refuseStray(form !== undefined)
  const running = ref(0)
  const isSending = computed(() => running.value > 0)
  /** Why the last write failed; empty if it hasn't failed */
  const problem = ref('')
  /** The id of the toast that reports `problem` */
  let toastId: string | null = null
  const formScope = form && getCurrentScope()
  /** Whether the caller shows `problem` on the screen; otherwise a toast reports it. */
  const isToldByCaller = () => toValue(quiet) && formScope?.active !== false
  const lost = form?.lost ?? shallowRef<UnansweredWrite | null>(null)

  /** `isGuess`: the record that was found may have been there before. */
  async function findEarlier({ sent, known: before }: UnansweredWrite) {
    let isGuess = false
    const answer = await findSent?.(sent as Input, ({ id }) => {
      isGuess = before === null
      return !before?.includes(id)
    })
    return answer ? { answer, isGuess } : null
  }

  async function sendAnew(input: Input, before: UnansweredWrite['known']): Promise<ApiEnvelope<Answer>> {
    const attempt = { sent: withoutFiles(input), known: before }
    // Set before the answer arrives, because the page may close first.
    if (findSent) lost.value = attempt
    let failure: unknown
    try {
      const answer = await send(...input)
      const isNothing = (answer as ApiEnvelope) === EMPTY_ANSWER
      const whole = isNothing ? answer : unwrapEnvelope(answer)
      if (needsRecord ? whole.data : !isNothing || (await isDone?.(input))) return whole
      failure = new RefusedError(typeof needsRecord === 'string' ? needsRecord : '')
    } catch (thrown) {
      if (!mayHaveArrived(thrown) && findSent) lost.value = null
      if (!mayHaveArrived(thrown) || isCanceled(thrown)) throw thrown
      failure = thrown
    }
    if (!findSent) throw failure
    suppressNetworkToast(failure)
    const found = await Promise.race([findEarlier(attempt), wait(FIND_MS)]).catch(() => null)
    if (found && !found.isGuess) return found.answer
    throw failure
  }

  /** Null if the runner is satisfied with what was sent before */
  async function sendOnce(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    const isSame = JSON.stringify(lost.value?.sent) === JSON.stringify(withoutFiles(input))
    // In a form, other input may be a correction of the earlier attempt. Elsewhere it is something new.
    const earlier = findSent && (isSame || form) ? lost.value : null
    const found = earlier && (await findEarlier(earlier))
    let answer = found?.answer
    if (!found) answer = await sendAnew(input, known?.()?.map(({ id }) => id) ?? null)
    else if (found.isGuess || !isSame) {
      invalidateTouched(found.answer, earlier.sent as Input)
      if (!(await askForAnother(found.isGuess))) return null
      answer = await sendAnew(input, null)
    }
    if (findSent) lost.value = null
    return answer!
  }

  function invalidateTouched({ data }: ApiEnvelope<Answer>, input: Input) {
    for (const key of touches?.(data, ...input) ?? []) if (!(key instanceof Promise)) void invalidate(...key)
  }

  async function attempt(input: Input): Promise<ApiEnvelope<Answer> | null> {
    running.value += 1
    problem.value = ''
    try {
      const latest = overLatest ? await overLatest(...input) : input
      if (!latest) return null
      const answer = await sendOnce(...latest)
      // The toast about an earlier failure would stay next to 已保存.
      if (toastId) toast.dismiss(toastId)
      toastId = null
      if (answer) invalidateTouched(answer, latest)
      return answer
    } catch (failure) {
      // For instance, the runner has signed out meanwhile.
      if (isCanceled(failure)) return null
      // It may have been done all the same. The screen then shows that, and nobody tries in vain to do it again.
      if (mayHaveArrived(failure) && navigator.onLine !== false) void invalidate()
      problem.value = resolveErrorText(failure, failed, toValue(texts))
      if (isToldByCaller()) suppressNetworkToast(failure)
      else toastId = toastFailure(failure, problem.value)
      onFailed?.(failure, ...input)
      return null
    } finally {
      running.value -= 1
    }
  }

  /** Returns the answer; null if nothing was sent or the write failed. */
  async function write(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    if (isSending.value && !parallel) return null
    const writing = attempt(input)
    return form?.duringSave(writing) ?? writing
  }

  return { write, isSending, problem }
}
