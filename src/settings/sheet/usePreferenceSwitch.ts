import { computed } from 'vue'
import { settingsKey } from '@/lib/api/preferences'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'

/**
 * A switch with requests of its own; others use `usePreference`. It only turns after saving, and is on unless the runner
 * has switched it off.
 */
export function usePreferenceSwitch<Field extends string>(
  field: Field,
  api: {
    get: () => Promise<ApiEnvelope<{ [field in Field]?: boolean }>>
    update: (isOn: boolean) => Promise<ApiEnvelope<{ [field in Field]?: boolean }>>
  },
  failed: string,
) {
  const key = [...settingsKey, field]
  const { data, error, refetch } = useRead(key, api.get)
  const { write, isSending } = useWrite(api.update, { failed, needsRecord: true, onFailed: () => refetch() })
  return {
    /** Undefined until it has been read */
    isOn: computed(() => data.value && data.value[field] !== false),
    error,
    refetch,
    isSending,
    async turn(isOn: boolean) {
      const answer = await write(isOn)
      if (answer) await cacheAnswer(answer.data, ...key)
    },
  }
}
