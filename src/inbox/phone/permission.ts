import { isAndroidApp, isNativeApp, nativePlugins } from '@/lib/host/native'
import { readStored, writeStored } from '@/lib/storage'
import { setDiscussionNotificationsEnabled } from './enabled'

/** Whether the phone or the browser allows notifications outside the app */

const PROMPTED = 'klvr_discussion_notifications_prompted'
export const CHANNEL_ID = 'team_discussion'

export type PermissionState = 'granted' | 'denied' | 'prompt' | 'prompt-with-rationale' | 'unsupported'

/** Whether the runner was already asked about notifications, so that discussions don't ask again */
export const wasDiscussionNotificationPrompted = () => readStored(PROMPTED) === 'true'
export const markDiscussionNotificationPrompted = () => void writeStored(PROMPTED, 'true')

const inWords = (permission: NotificationPermission): PermissionState =>
  permission === 'default' ? 'prompt' : permission

export async function discussionNotificationPermission(): Promise<PermissionState> {
  if (!isNativeApp()) return 'Notification' in window ? inWords(Notification.permission) : 'unsupported'
  try {
    return (await (await nativePlugins()).LocalNotifications.checkPermissions()).display
  } catch {
    return 'unsupported'
  }
}

export async function ensureDiscussionChannel() {
  if (!isAndroidApp()) return
  const { LocalNotifications } = await nativePlugins()
  await LocalNotifications.createChannel({
    id: CHANNEL_ID,
    name: '聊天',
    description: '聊天、@你、约跑与报名提醒',
    importance: 4,
    visibility: 1,
  }).catch(() => {})
}

async function ask(): Promise<PermissionState> {
  if (isNativeApp()) return (await (await nativePlugins()).LocalNotifications.requestPermissions()).display
  return 'Notification' in window ? inWords(await Notification.requestPermission()) : 'unsupported'
}

/** Asks the phone or the browser for permission, and sets the runner's switch to the answer. */
export async function requestDiscussionNotificationPermission(source: string) {
  markDiscussionNotificationPrompted()
  const state = await ask().catch((): PermissionState => 'denied')
  setDiscussionNotificationsEnabled(state === 'granted')
  if (state === 'granted') await ensureDiscussionChannel()
  return { state, source }
}
