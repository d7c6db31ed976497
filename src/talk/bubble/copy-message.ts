/*
 * Copies a message's text and reports success or failure in a toast; a missing body is copied as
 * an empty string.
 */
import { copyText } from '@/lib/host/native/clipboard'
import { toast } from '@/lib/toast'

export async function copyMessage({ body }: { body?: string | null }) {
  try {
    await copyText(body ?? '')
    toast.success('已复制')
  } catch {
    toast.error('复制失败')
  }
}
