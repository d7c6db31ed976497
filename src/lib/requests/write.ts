import { computed, getCurrentScope, ref, shallowRef, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import { toast } from '../toast'
import { NOTHING, RefusedError, unwrapEnvelope, type ApiEnvelope } from './envelope'
import { resolveErrorText, type ErrorTexts } from './errors'
import { changed } from './read'
import { isCanceled } from './request-error'
import { leaveToForm, notifyFailure } from './transport'
import { mayHaveArrived } from './unanswered'

/** `isDone` for a removal from a list that can be read */
export const isGoneFrom =
  (list: () => Promise<ApiEnvelope<readonly { id: number }[]>>) =>
  async ([id]: readonly [number, ...unknown[]]) =>
    !unwrapEnvelope(await list()).data.some((one) => one.id === id)

type Listed = readonly { id: number }[] | null | undefined

/**
 * `findLost` for a file that goes into a list: the same one was sent, and the list holds more than was known then. What
 * was known goes along with what is sent, for after a reload the list holds the lost one, too.
 */
export async function findAdded<T extends { id: number }>(
  [sent, known]: readonly [sent: File, known: Listed],
  file: File,
  list: () => Promise<ApiEnvelope<readonly T[]>>,
): Promise<ApiEnvelope<T> | null> {
  if (!known || sent.name !== file.name || sent.size !== file.size) return null
  const answer = unwrapEnvelope(await list())
  const added = answer.data.find(({ id }) => !known.some((one) => one.id === id))
  return added ? { ...answer, data: added } : null
}

/** `[] |` has literal lists in its place taken for inputs. */
interface WriteOptions<Input extends [] | unknown[], Answer> {
  /** What the runner reads when nothing tells more: 保存失败 */
  failed: string
  /** Codes that read differently here */
  texts?: MaybeRefOrGetter<ErrorTexts>
  /** The keys of what the service answers differently now; it is read again. */
  touches?: (answer: Answer, ...input: Input) => readonly (readonly unknown[])[]
  /** The form shows `problem` itself, so no notice does. */
  quiet?: boolean
  /** Rows of a list: one doesn't wait for the other. */
  parallel?: boolean
  /** The answer must hold the record; one without it is a failure, with this code if it has a text of its own. */
  needsRecord?: true | string
  /** For a removal that was answered with nothing: what is stored tells whether it was done. Else it counts as failed. */
  isDone?: (input: NoInfer<Input>) => Promise<boolean>
  /**
   * For whatever changes a record: reads it as it stands now and answers what is to be sent over that, so that nothing
   * from elsewhere is lost. Null leaves everything as it is.
   */
  overLatest?: (...input: Input) => Promise<Input | null>
  /**
   * For whatever creates something: after a try that was never answered it looks whether what was sent then is there,
   * and brings it up to date, before a second one is made. Null when it isn't.
   */
  findLost?: (sent: NoInfer<Input>, input: NoInfer<Input>) => Promise<ApiEnvelope<Answer> | null>
  /** For a failure that calls for more than a text */
  onFailed?: (failure: unknown, ...input: Input) => unknown
}

/** What a form has to do with its own write */
interface OwningForm {
  /** What was sent last, as long as nobody knows whether it arrived */
  lost: Ref<readonly unknown[] | null>
  duringSave: <T>(save: Promise<T>) => Promise<T>
}

/** Where something is being typed */
export const placesOfForms = new WeakSet<object>()
function refuseStray(isForForm: boolean) {
  const place = getCurrentScope()
  if (isForForm || !place || !placesOfForms.has(place)) return
  throw new Error('What is typed in a form is created by its own write: form.useWrite(…)')
}

/**
 * One change at the service. A second press waits for nothing and sends nothing, a refusal is a failure, and whatever
 * was typed stays where it is. A form saves by its own: `form.useWrite`, which alone passes the third parameter.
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
    findLost,
    onFailed,
  }: WriteOptions<Input, Answer>,
  form?: OwningForm,
) {
  if (import.meta.env.DEV && findLost) refuseStray(form !== undefined)
  const running = ref(0)
  const isSending = computed(() => running.value > 0)
  /** Why the last one failed; empty while nothing is wrong. */
  const problem = ref('')
  /** The notice that says so */
  let notice: string | null = null
  const lost = form?.lost ?? shallowRef<readonly unknown[] | null>(null)

  async function sendOnce(...input: Input): Promise<ApiEnvelope<Answer>> {
    const found = findLost && lost.value ? await findLost(lost.value as Input, input) : null
    // Until the answer is here: the page may be gone before it.
    lost.value = input
    let answer: ApiEnvelope<Answer>
    try {
      answer = found ?? (await send(...input))
      if ((answer as ApiEnvelope) !== NOTHING) unwrapEnvelope(answer)
    } catch (failure) {
      if (!mayHaveArrived(failure)) lost.value = null
      throw failure
    }
    // Nobody has said what became of it: the next try looks first.
    if (needsRecord && !answer.data) throw new RefusedError(needsRecord === true ? '' : needsRecord)
    if ((answer as ApiEnvelope) === NOTHING && !(await isDone?.(input))) throw new RefusedError('')
    lost.value = null
    return answer
  }

  /** Answers what the service answered, or null. */
  async function write(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    if (isSending.value && !parallel) return null
    running.value += 1
    problem.value = ''
    try {
      const latest = overLatest ? await overLatest(...input) : input
      if (!latest) return null
      const sending = sendOnce(...latest)
      const answer = await (form?.duringSave(sending) ?? sending)
      // Beside 已保存 it would still say that the network is gone.
      if (notice) toast.dismiss(notice)
      notice = null
      for (const key of touches?.(answer.data, ...latest) ?? []) void changed(...key)
      return answer
    } catch (failure) {
      // The runner has signed out meanwhile.
      if (isCanceled(failure)) return null
      problem.value = resolveErrorText(failure, failed, toValue(texts))
      if (quiet) leaveToForm(failure)
      else notice = notifyFailure(failure, problem.value)
      onFailed?.(failure, ...input)
      return null
    } finally {
      running.value -= 1
    }
  }

  return { write, isSending, problem }
}
