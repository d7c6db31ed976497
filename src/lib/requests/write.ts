import { computed, getCurrentScope, ref, shallowRef, toValue, type MaybeRefOrGetter, type Ref } from 'vue'
import { useConfirmDialog } from '../confirm'
import { toast } from '../toast'
import { EMPTY_ANSWER, RefusedError, unwrapEnvelope, type ApiEnvelope } from './envelope'
import { resolveErrorText, type ErrorTexts } from './errors'
import { invalidate } from './read'
import { isCanceled } from './request-error'
import { letFormReport, notifyFailure, wait } from './transport'
import { mayHaveArrived } from './unanswered'

/** `isDone` for a removal from a list that can be read */
export const isGoneFrom =
  (list: () => Promise<ApiEnvelope<readonly { id: number }[]>>) =>
  async ([id]: readonly [number, ...unknown[]]) =>
    !unwrapEnvelope(await list()).data.some((one) => one.id === id)

interface Entry {
  id: number | string
}

/** What was sent and never answered, as long as nobody knows whether it arrived */
export interface Unanswered {
  /** Of files name, size and time */
  sent: readonly unknown[]
  /** What was there before it; null where nobody knew */
  known: readonly Entry['id'][] | null
}

/** A file can't be kept, but it is known again by these; one digit put right changes neither its name nor its size. */
const withoutFiles = (sent: readonly unknown[]) =>
  sent.map((part) => {
    if (!(part instanceof File)) return part
    const { name, size, lastModified } = part
    return { name, size, lastModified }
  })

/** A line that loses an answer may be slow with the next one, too; the next press looks again. */
const LOOK_MS = 5000

const askForAnother = (isGuess: boolean) =>
  useConfirmDialog().confirm({
    title: '再存一条？',
    description: isGuess
      ? '已经有一条一模一样的，可能刚才已经存上了。'
      : '刚才那条已经存上了，要改就在那条里改。',
    confirmText: '再存一条',
    cancelText: '先不存',
  })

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
   * For whatever creates something: what a try without an answer has left, as its own answer would have been. It only
   * reads. `isNew` tells it from a like one that was there before.
   */
  findSent?: (
    sent: NoInfer<Input>,
    isNew: (one: Entry) => boolean,
  ) => Promise<ApiEnvelope<NoInfer<Answer>> | false | null | undefined>
  /** What is there before it is sent. Where nobody tells, or knows, nothing is taken for one's own unasked. */
  known?: () => readonly Entry[] | null | undefined
  /** For a failure that calls for more than a text */
  onFailed?: (failure: unknown, ...input: Input) => unknown
}

/** What a form has to do with its own write */
interface OwningForm {
  lost: Ref<Unanswered | null>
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
    findSent,
    known,
    onFailed,
  }: WriteOptions<Input, Answer>,
  form?: OwningForm,
) {
  if (import.meta.env.DEV && findSent) refuseStray(form !== undefined)
  const running = ref(0)
  const isSending = computed(() => running.value > 0)
  /** Why the last one failed; empty while nothing is wrong. */
  const problem = ref('')
  /** The notice that says so */
  let notice: string | null = null
  const lost = form?.lost ?? shallowRef<Unanswered | null>(null)

  /** It is a guess where a like one may have been there before, and nobody knows. */
  async function look({ sent, known: before }: Unanswered) {
    let isGuess = false
    const answer = await findSent?.(sent as Input, ({ id }) => {
      isGuess = before === null
      return !before?.includes(id)
    })
    return answer ? { answer, isGuess } : null
  }

  async function sendAnew(input: Input, before: Unanswered['known']): Promise<ApiEnvelope<Answer>> {
    const trying = { sent: withoutFiles(input), known: before }
    // Until the answer is here: the page may be gone before it.
    if (findSent) lost.value = trying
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
    letFormReport(failure)
    const found = await Promise.race([look(trying), wait(LOOK_MS)]).catch(() => null)
    if (found && !found.isGuess) return found.answer
    throw failure
  }

  /** Null where the runner leaves it at what was sent before. */
  async function sendOnce(...input: Input): Promise<ApiEnvelope<Answer> | null> {
    const isSame = JSON.stringify(lost.value?.sent) === JSON.stringify(withoutFiles(input))
    // Only what is typed may have been meant to put the earlier one right.
    const earlier = findSent && (isSame || form) ? lost.value : null
    const found = earlier && (await look(earlier))
    let answer = found?.answer
    if (!found) answer = await sendAnew(input, known?.()?.map(({ id }) => id) ?? null)
    else if (found.isGuess || !isSame) {
      tellOthers(found.answer, earlier.sent as Input)
      if (!(await askForAnother(found.isGuess))) return null
      answer = await sendAnew(input, null)
    }
    if (findSent) lost.value = null
    return answer!
  }

  function tellOthers({ data }: ApiEnvelope<Answer>, input: Input) {
    for (const key of touches?.(data, ...input) ?? []) void invalidate(...key)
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
      if (answer) tellOthers(answer, latest)
      return answer
    } catch (failure) {
      // The runner has signed out meanwhile.
      if (isCanceled(failure)) return null
      problem.value = resolveErrorText(failure, failed, toValue(texts))
      if (quiet) letFormReport(failure)
      else notice = notifyFailure(failure, problem.value)
      onFailed?.(failure, ...input)
      return null
    } finally {
      running.value -= 1
    }
  }

  return { write, isSending, problem }
}
