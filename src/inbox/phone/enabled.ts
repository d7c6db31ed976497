import { ref } from 'vue'
import { readStored, writeStored } from '@/lib/storage'

/** The runner's switch for notices outside the app. Whoever has it off loads nothing of them. */
const ENABLED = 'klvr_discussion_notifications_enabled'

export const isDiscussionNotificationsEnabled = () => readStored(ENABLED) === 'true'
export const isTellingOutside = ref(isDiscussionNotificationsEnabled())
export function setDiscussionNotificationsEnabled(isOn: boolean) {
  writeStored(ENABLED, String(isOn))
  isTellingOutside.value = isOn
}
