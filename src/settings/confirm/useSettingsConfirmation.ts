/*
 * Decides when the dialog for confirming the settings is due and supplies the settings for it. It
 * needs preferences synced for this runner, no confirmation time in them, and a finished read.
 * Closing only puts the dialog off for the session, under a key with the runner's id; it records
 * no confirmation.
 */
import { computed, ref } from 'vue'
import { useDisplayPreferences } from '@/lib/account/preferences'
import { settingsKey, type DisplayPreferences } from '@/lib/api/preferences'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'
import { readSettings } from './settings'

/**
 * Before the sync, a missing time may only mean that it hasn't arrived yet, so nothing is asked.
 */
export const needsSettingsConfirmation = (
  { settingsConfirmedAt }: DisplayPreferences,
  isSynced: boolean,
): boolean => isSynced && !(typeof settingsConfirmedAt === 'string' && settingsConfirmedAt)

/** Runners confirm the default settings once, on whichever device. */
export function useSettingsConfirmation() {
  const userId = runnerId.value!
  const { preferences, syncedUserId } = useDisplayPreferences()
  const putOffKey = `klvr.settings-confirm.dismissed-this-session:${userId}` as const
  const isPutOff = ref(readStored(putOffKey, 'session') === '1')
  const isNeeded = computed(
    () => !isPutOff.value && needsSettingsConfirmation(preferences.value, syncedUserId.value === userId),
  )

  /** The dialog only appears once all settings have been read. */
  const { data: settings } = useRead(settingsKey, readSettings, { when: isNeeded })

  function onClose() {
    isPutOff.value = true
    writeStored(putOffKey, '1', 'session')
  }
  return { due: computed(() => (isNeeded.value && settings.value) || null), onClose }
}
