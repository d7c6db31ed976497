/*
 * Connects the picture handling of `usePictures` to the outbox of a conversation: the pictures
 * live in its `images`, where an upload adds to them and a removal takes from them. An upload
 * stays with the conversation that `open` found, while the list shown and the removal follow the
 * one that is open at that moment.
 */
import { computed } from 'vue'
import { chatApi } from '@/lib/api/coach'
import { dataOf, RefusedError } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { attachmentsOf } from '@/coach/composer/attachments'
import { usePictures } from '@/coach/composer/pictures'
import { useCoachTurns } from '../conversation/turns'
import type { AiChat } from '../conversation/useAiChat'

const MAX = 4

const TEXTS: ErrorTexts = {
  'unsupported-media-type': '只支持 PNG、JPG、WebP、GIF 图片',
  'unsupported-image-format': '图片无法打开，请换一张',
  'attachment-too-large': '图片太大了，请换小图',
  'too-many-pending-attachments': '待发的图片满了，请先发送或删除；2 小时后自动释放名额',
  'vision-model-unavailable': '当前没有可用的看图模型',
  'conversation-not-found': '对话已不存在，请新建后再发',
  'attachments-unavailable': '暂无法发图，请稍后再试',
  '413': '图片太大了，请换小图',
}

/** Pictures for the next question. If no conversation is open, the first picture finds or begins one. */
export function useQuestionPictures({ id: chatId, ensureChat }: Pick<AiChat, 'id' | 'ensureChat'>) {
  const turns = useCoachTurns()

  return usePictures({
    images: computed(() => (chatId.value === null ? [] : turns.outboxOf(chatId.value).images)),
    most: MAX,
    texts: TEXTS,
    // The id is fixed here, so a picture still lands in this conversation if the runner opens
    // another during the upload; `isShown` then turns false.
    async open() {
      const id = await ensureChat()
      if (id === null) return null
      return {
        images: () => turns.outboxOf(id).images,
        isShown: () => chatId.value === id,
        async upload(file) {
          const data = await dataOf(chatApi.uploadChatAttachment(id, file))
          const uploaded = attachmentsOf([data])
          // An answer without a usable attachment counts as a refusal, and the outbox stays as it
          // was.
          if (!uploaded.length) throw new RefusedError('upload-failed')
          turns.change(id, (box) => ({ ...box, images: [...box.images, ...uploaded] }))
        },
      }
    },
    remove(imageId) {
      const id = chatId.value
      if (id === null) return
      turns.change(id, (box) => ({ ...box, images: box.images.filter((image) => image.id !== imageId) }))
      // If this fails, the service drops the unsent picture after two hours.
      chatApi.discardChatAttachment(id, imageId).catch(() => {})
    },
  })
}
