/*
 * Asks the runner before a conversation is deleted; `remove` is called with the id only after they
 * agree.
 */
import { useConfirmDialog } from '@/lib/confirm'

export async function confirmChatRemoval(id: number, remove: (id: number) => Promise<boolean>) {
  const isAgreed = await useConfirmDialog().confirm({
    title: '删除这段对话？',
    description: '删除后不可恢复，分享链接将失效。',
    confirmText: '删除',
    variant: 'destructive',
  })
  if (isAgreed) await remove(id)
}
