/*
 * Keeps the form for the runner's nickname, gender and photo, with separate flags for saving and
 * uploading. `save` validates, then runs `send` within the form's `duringSave`; `send` uploads the
 * photo and only then sends the changed fields. Each step writes its own failure to `problem` and
 * answers false, so `save` returns true only if both went through.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { useForm } from '@/lib/form'
import { personName } from '@/lib/person-name'

/** What the runner is called and looks like. It alone waits for 保存. */
export function useOwnRecord() {
  const user = useUserStore()
  const displayName = computed(() => personName(user.userInfo))
  const stored = () => ({
    nickname: displayName.value,
    gender: (user.userInfo?.gender ?? '').trim().toUpperCase(),
  })

  const photo = shallowRef<File | null>(null)
  const form = useForm('own-record', stored(), { hasMore: () => photo.value !== null })
  watch(stored, (now) => form.follow(now))

  const problem = ref('')
  const isUploading = ref(false)
  const isSaving = ref(false)

  async function sendPhoto(id: number, picked: File): Promise<boolean> {
    isUploading.value = true
    const { success, error } = await user.uploadAvatar(id, picked, id)
    isUploading.value = false
    // From here the photo no longer counts as unsaved, so trying again after a failed
    // `sendChanges` skips the upload.
    if (success) photo.value = null
    else problem.value = error || '头像上传失败'
    return success
  }

  /** Only what was changed here: the rest may be newer elsewhere. */
  async function sendChanges(id: number): Promise<boolean> {
    const before = stored()
    const nickname = form.values.nickname.trim() || displayName.value
    const { gender } = form.values
    const changes = {
      ...(nickname !== before.nickname && { nickname }),
      ...(gender !== before.gender && { gender }),
    }
    // With only a new photo there is nothing left to send, which counts as saved.
    if (!Object.keys(changes).length) return true
    const { success, error } = await user.updateUser(id, changes, id)
    if (!success) problem.value = error || '更新失败'
    return success
  }

  async function send(id: number) {
    // A refused photo ends the save here, so that its message isn't followed by a partly
    // successful update.
    return (!photo.value || (await sendPhoto(id, photo.value))) && sendChanges(id)
  }

  /** Answers whether it is stored. */
  async function save(): Promise<boolean> {
    const id = user.currentUserId
    if (isSaving.value || id === null) return false
    problem.value = form.values.nickname.trim() || displayName.value ? '' : '昵称不能为空'
    if (problem.value) return false
    isSaving.value = true
    try {
      // The `await` matters: without it, `finally` would clear `isSaving` while the requests are
      // still running, and a second save could start.
      return await form.duringSave(send(id))
    } finally {
      isSaving.value = false
    }
  }

  function giveUp() {
    photo.value = null
    problem.value = ''
    form.restart(stored())
  }

  return { form, photo, problem, isUploading, isSaving, save, giveUp }
}
export type OwnRecord = ReturnType<typeof useOwnRecord>
