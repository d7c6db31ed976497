import { ref } from 'vue'
import { readStored, writeStored } from '@/lib/storage'

/** The runner's switch for notifications outside the app. While it is off, browsers don't load the code for them. */
const ENABLED = 'klvr_discussion_notifications_enabled'

export const isDiscussionNotificationsEnabled = () => readStored(ENABLED) === 'true'
export const areNotificationsOn = ref(isDiscussionNotificationsEnabled())
export function setDiscussionNotificationsEnabled(isOn: boolean) {
  writeStored(ENABLED, String(isOn))
  areNotificationsOn.value = isOn
}
