/*
 * Keeps the chosen model, depth and reasoning effort in refs that are backed by storage. The refs
 * belong to the module, so a change made through `useAnswerSettings` applies to the next question,
 * for which `answerSettings` reads them. A choice of null leaves its field out of the request.
 */
import { computed, ref } from 'vue'
import { chatApi, type ChatModel } from '@/lib/api/coach'
import type { AnswerDepth, ChatTurnRequest, ReasoningEffort } from '@/lib/api/coach-stream'
import { queryClient, useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import type { StorageKey } from '@/lib/storage-keys'
import { readStored, writeStored } from '@/lib/storage'

/** How the coach should answer on this device; null leaves the choice to the service. */

export interface AnswerLevel<T> {
  value: T
  label: string
}
export const ANSWER_DEPTH_OPTIONS: readonly AnswerLevel<AnswerDepth>[] = [
  { value: 'brief', label: '简答' },
  { value: 'standard', label: '常规' },
  { value: 'deep', label: '详解' },
  { value: 'maximum', label: '最高' },
]
export const REASONING_EFFORT_OPTIONS: readonly AnswerLevel<ReasoningEffort>[] = [
  { value: 'none', label: '不思考' },
  { value: 'low', label: '低' },
  { value: 'high', label: '高' },
  { value: 'max', label: '极高' },
]
const MODELS = ['coach', 'models'] as const

/**
 * Storage is read once, when the choice is created; after that the ref is what counts, and each
 * change is written through.
 */
function choice<T extends string>(key: StorageKey, known?: readonly AnswerLevel<T>[]) {
  const stored = readStored(key) as T | null
  // A stored value that isn't among the known levels is read as null, but stays in storage until
  // something is chosen. Without a list, any stored value is accepted.
  const isKnown = !known || known.some(({ value }) => value === stored)
  const chosen = ref<T | null>(isKnown ? stored : null)
  return computed({
    get: () => chosen.value as T | null,
    set(value) {
      chosen.value = value as typeof chosen.value
      writeStored(key, value)
    },
  })
}

/**
 * Has no fixed list to check against; `offered` compares it with the models of the service
 * instead.
 */
const modelId = choice('klvr.ai.model')
const depth = choice('klvr.ai.depth', ANSWER_DEPTH_OPTIONS)
const reasoningEffort = choice('klvr.ai.reasoningEffort', REASONING_EFFORT_OPTIONS)

/** A model that is no longer offered counts as none. */
const offered = (models: readonly ChatModel[] | undefined) =>
  models?.some(({ id }) => id === modelId.value) ? modelId.value : null

export function useAnswerSettings() {
  const { data: models } = useRead(MODELS, chatApi.listChatModels)
  // Reading hides a model that isn't offered without erasing it, so it is selected again once the
  // list contains it.
  const selectedModelId = computed({
    get: () => offered(models.value),
    set: (id) => {
      modelId.value = id
    },
  })
  return {
    availableModels: computed(() => models.value ?? []),
    selectedModelId,
    selectedDepth: depth,
    selectedReasoningEffort: reasoningEffort,
  }
}

/** The settings that are sent with a question */
export function answerSettings(): Pick<ChatTurnRequest, 'model' | 'depth' | 'reasoningEffort'> {
  // Only looks into the cache of the current runner and starts no request. An empty list counts as
  // known, so no model is sent then.
  const models = queryClient.getQueryData<ChatModel[]>([runnerId.value, ...MODELS])
  // While it isn't known which models are offered, the chosen one is sent all the same.
  const model = models ? offered(models) : modelId.value
  return {
    ...(model && { model }),
    ...(depth.value && { depth: depth.value }),
    ...(reasoningEffort.value && { reasoningEffort: reasoningEffort.value }),
  }
}
