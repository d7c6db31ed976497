import { ref } from 'vue'
import { copyText } from '@/lib/host/native'
import { toast } from '@/lib/toast'

/** For several copy buttons: `copied` is the one whose text was copied last. */
export function useCopyButtons<Kind extends string>(failed: string) {
  const copied = ref<Kind | null>(null)
  async function copy(kind: Kind, text: string, done: string) {
    try {
      await copyText(text)
      copied.value = kind
      toast.success(done)
    } catch {
      toast.error(failed)
    }
  }
  return { copied, copy }
}
