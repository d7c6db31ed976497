/*
 * Keeps the sources and the answer scope of the open conversation, and writes changes to them.
 * What is shown is derived from `chat`, so the answers to writes are put into the cached
 * conversation instead of into state of its own. A change to one source goes through `change`, one
 * at a time; a whole choice goes through `apply`, which sends its parts in turn. `setScope`
 * differs by updating the cache before its request and taking that back on failure.
 */
import { computed, ref, watch } from 'vue'
import {
  chatApi,
  type ConversationSource,
  type NewConversationSource,
  type SourceChange,
  type SourceScope,
} from '@/lib/api/coach'
import { answerWith, dataOf, unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { isRemovedFrom, useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { newChat } from '../conversation/conversations'
import {
  cachedConversation,
  conversationKey,
  cacheSourceRemoval,
  cacheSources,
  updateCachedConversation,
} from '../conversation/reading'
import type { AiChat } from '../conversation/useAiChat'
import { nameOfSource } from './sources'

/** The changes to the desk that follow from the runner's choice */
export interface DeskChanges {
  toRemove: readonly number[]
  toPatch: readonly { sourceId: number; chapterIndex: number | null }[]
  toAdd: readonly NewConversationSource[]
  scope: SourceScope
}

/**
 * Null means the whole book here, and the flag says so outright: 3 gives `clearChapter` false,
 * null gives true. `toggle` sends neither field.
 */
const toChapter = (chapterIndex: number | null): SourceChange => ({
  chapterIndex,
  clearChapter: chapterIndex === null,
})

/** The sources that the coach reads in a conversation, and whether his answers are based on them alone */
export function useReadingDesk({ id: chatId, chat, carried, carry, drop }: AiChat) {
  const sources = computed(() => chat.value?.sources ?? [])
  const enabled = computed(() => sources.value.filter((source) => source.enabled))
  const scope = computed(() => chat.value?.sourceScope ?? 'BOOK_AND_TRAINING')

  // ---- One source ----

  /** The source that `change` is changing; it takes only one at a time. */
  const busyId = ref<number | null>(null)
  // A press while another change is running is ignored, not queued, even for a different source.
  // If `write` gives null, neither the cache nor the success message is touched.
  async function change(
    source: ConversationSource,
    write: (chatId: number, sourceId: number) => Promise<ApiEnvelope<unknown> | null>,
    done?: string,
    cache: typeof cacheSourceRemoval = cacheSources,
  ) {
    // Held for the whole call, so that the answer is stored under the conversation it belongs to
    // even if the runner switches meanwhile.
    const id = chatId.value
    if (id === null || busyId.value !== null) return
    busyId.value = source.id
    const answer = await write(id, source.id)
    // Awaited before `busyId` is freed, so the next change starts from the updated sources.
    if (answer) await cache(id, answer.data, source.id)
    busyId.value = null
    if (answer && done) toast.success(done)
  }

  // Both writers call the same endpoint and differ in the message on failure.
  const patching = (failed: string) => useWrite(chatApi.patchConversationSource, { failed })
  const switching = patching('更新书源状态失败')
  const turning = patching('切换章节失败')
  const removing = useWrite(chatApi.deleteConversationSource, {
    failed: '移出书源失败',
    // Judges a removal by whether the source is still listed for the conversation.
    isDone: ([id, sourceId]) => isRemovedFrom(() => chatApi.listConversationSources(id))([sourceId]),
  })

  // ---- Asking about a single source, once ----

  const focused = computed(() => carried.value.find(({ kind }) => kind === 'source'))
  // Needs an open conversation because of the `!`. The desk itself stays as it is; just the
  // carried options name the source.
  function focus(source: ConversationSource) {
    const name = nameOfSource(source)
    carry({
      chatId: chatId.value!,
      kind: 'source',
      before: '本轮只问',
      label: source.sourceKind === 'MARK' ? `「${name}」` : `《${name}》`,
      dropLabel: `取消只问「${name}」`,
      options: { focusSourceId: source.id },
    })
  }
  // Without this, the next question could name a source that has left the desk. A source that is
  // merely switched off is still in `sources` and keeps the focus.
  watch(sources, (those) => {
    const isThere = those.some(({ id }) => id === focused.value?.options.focusSourceId)
    if (focused.value && !isThere) drop(focused.value)
  })

  // ---- What the answers are based on ----

  const scoping = useWrite(chatApi.updateConversationSourceScope, {
    failed: '回答范围没保存成功，已恢复原样',
    parallel: true,
  })
  // Shared by overlapping calls of `setScope`, so that an earlier one can tell that it has been
  // overtaken.
  let wanted: SourceScope | null = null
  /** Shown at once; of two presses the last one counts. */
  async function setScope(next: SourceScope) {
    // `before` must be read ahead of the cache update, after which `scope` would already be the
    // new value.
    const [id, before] = [chatId.value, scope.value]
    if (id === null || next === before) return
    wanted = next
    updateCachedConversation(id, { sourceScope: next })
    const isSaved = await scoping.write(id, next)
    // Press 'STRICT_BOOK' and then 'BOOK_AND_TRAINING' before the first answer: the first call
    // finds another scope wanted and writes nothing, and the second one decides.
    if (wanted === next) updateCachedConversation(id, { sourceScope: isSaved ? next : before })
  }

  // ---- Applying the whole choice, one change after the other: if one fails, those before it stay ----

  async function applyTo(id: number, { toRemove, toPatch, toAdd, scope: next }: DeskChanges) {
    const take = async (answer: Promise<ApiEnvelope<unknown>>, sourceId?: number) => {
      await cacheSources(id, await dataOf(answer), sourceId)
    }
    // Also sent if the conversation isn't cached, since undefined differs from either scope.
    if (next !== cachedConversation(id)?.sourceScope) {
      unwrapEnvelope(await chatApi.updateConversationSourceScope(id, next))
      updateCachedConversation(id, { sourceScope: next })
    }
    // Removals precede additions, so swapping one of five sources passes through four, not six.
    for (const sourceId of toRemove) {
      const data = await dataOf(chatApi.deleteConversationSource(id, sourceId))
      await cacheSourceRemoval(id, data, sourceId)
    }
    for (const { sourceId, chapterIndex } of toPatch)
      await take(chatApi.patchConversationSource(id, sourceId, toChapter(chapterIndex)), sourceId)
    for (const source of toAdd) await take(chatApi.addConversationSource(id, source))
    // The number of sources now on the desk, which `apply` puts into its message.
    return answerWith(cachedConversation(id)?.sources.length ?? 0)
  }
  /** Perhaps only an answer was lost. The next attempt must know what is on the desk, or it would add a book twice. */
  const applyAndCheck = (id: number, changes: DeskChanges) =>
    applyTo(id, changes).catch(async (failure: unknown) => {
      await invalidate(...conversationKey(id))
      // Thrown again so that `applying` still sees a failure; swallowing it here would turn it
      // into a success.
      throw failure
    })
  const applying = useWrite(applyAndCheck, { failed: '保存书源失败，请稍后重试' })
  /** False if any of it failed */
  async function apply(changes: DeskChanges): Promise<boolean> {
    // Makes a conversation only if none is open. It stays open even if the changes then fail.
    chatId.value ??= await newChat()
    if (chatId.value === null) {
      toast.error('请先建立对话再挂载书源')
      return false
    }
    const answer = await applying.write(chatId.value, changes)
    // With 3 sources the message gives the number; with 0, after the desk was emptied, it just
    // says that the desk was updated.
    if (answer) toast.success(answer.data ? `研读书桌已就绪（${answer.data} 份书源）` : '已更新研读书桌')
    return answer !== null
  }

  return {
    sources,
    enabled,
    scope,
    busyId,
    toggle: (source: ConversationSource) =>
      change(source, (id, sourceId) => switching.write(id, sourceId, { enabled: !source.enabled })),
    // Chapters count from 0 and the words from 1: index 2 is announced as 第 3 章.
    pickChapter: (source: ConversationSource, chapterIndex: number | null) =>
      change(
        source,
        (id, sourceId) => turning.write(id, sourceId, toChapter(chapterIndex)),
        chapterIndex === null ? '已切换到全书范围' : `已切换到第 ${chapterIndex + 1} 章`,
      ),
    // Passes its own cache function, because the default, `cacheSources`, is the one for changed
    // sources.
    remove: (source: ConversationSource) =>
      change(source, removing.write, '已移出研读书桌', cacheSourceRemoval),
    focus,
    setScope,
    apply,
    isApplying: applying.isSending,
  }
}
export type ReadingDeskModel = ReturnType<typeof useReadingDesk>
