/*
 * Keeps the form for the runner's nickname, gender and photo, and sends only what differs from the
 * stored record. Stored values come from the user store, and the form follows them when they
 * change. `save` checks the nickname, then hands the id to `write`, which uploads the photo first
 * and updates the rest afterwards. `giveUp` drops the photo and goes back to the stored values.
 */
import { computed, shallowRef, watch } from 'vue'
import { throwIfFailed, useUserStore } from '@/lib/account/user'
import { useForm } from '@/lib/form'
import { personName } from '@/lib/person-name'
import { answerWith } from '@/lib/requests/envelope'

/** The runner's name, gender and photo. Unlike most settings, they are only saved with 保存. */
export function useAccountDetails() {
  const user = useUserStore()
  const displayName = computed(() => personName(user.userInfo))
  const stored = () => ({
    nickname: displayName.value,
    gender: (user.userInfo?.gender ?? '').trim().toUpperCase(),
  })

  const photo = shallowRef<File | null>(null)
  const form = useForm('own-record', stored(), { hasMore: () => photo.value !== null })
  watch(stored, (now) => form.follow(now))

  /** Only what was changed here: the rest may be newer elsewhere. */
  function changes() {
    const before = stored()
    // A blank nickname falls back to the name already shown, so it counts as unchanged and isn't
    // sent.
    const nickname = form.values.nickname.trim() || displayName.value
    const { gender } = form.values
    return {
      ...(nickname !== before.nickname && { nickname }),
      ...(gender !== before.gender && { gender }),
    }
  }

  const FAILED = '更新失败'
  const {
    write,
    isSending: isSaving,
    problem,
  } = form.useWrite(
    async (id: number) => {
      const changed = changes()
      if (photo.value) throwIfFailed(await user.uploadAvatar(id, photo.value, id), '头像上传失败')
      // Cleared as soon as the upload has succeeded: if `updateUser` then fails, the next save
      // doesn't upload the same photo again.
      photo.value = null
      if (Object.keys(changed).length) throwIfFailed(await user.updateUser(id, changed, id), FAILED)
      return answerWith(null)
    },
    { failed: FAILED, quiet: true },
  )
  /** The photo is sent before the rest. */
  const isUploading = computed(() => isSaving.value && photo.value !== null)

  /** Returns whether everything was saved. */
  async function save(): Promise<boolean> {
    const id = user.currentUserId
    if (isSaving.value || id === null) return false
    // An empty field is only a problem if there is no `displayName` to fall back to.
    problem.value = form.values.nickname.trim() || displayName.value ? '' : '昵称不能为空'
    return !problem.value && (await write(id)) !== null
  }

  function giveUp() {
    photo.value = null
    problem.value = ''
    form.restart(stored())
  }

  return { form, photo, problem, isUploading, isSaving, save, giveUp }
}
export type AccountDetails = ReturnType<typeof useAccountDetails>
