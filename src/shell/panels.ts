/*
 * Gathers the panels that features define, adds the one for AI consent, and exports them as a
 * single list. Importing this module also has an effect: it starts a watcher that opens the
 * consent panel when the shared flag `aiConsentDialogOpen` turns true. Whether `growthPanel`
 * belongs to the list is decided once, when the module loads, by `GROWTH_OFFLINE`.
 */
import { watch } from 'vue'
import { bodyPanel } from '@/body/open'
import { picturePanel } from '@/capture/open'
import { draftSessionPanel } from '@/coach/cards/plan/session-sheet'
import { memoryPanel } from '@/coach/memory/open'
import { replySharingPanel } from '@/coach/sharing/open'
import { devicesPanel } from '@/devices/open'
import { pastePanel } from '@/editing/copying/plan-clipboard'
import { signupPanel } from '@/discussion/open'
import { editPanel } from '@/editing/open'
import { calendarExportPanel } from '@/export/calendar/open'
import { growthPanel } from '@/growth/open'
import { inboxPanel } from '@/inbox/open'
import { useAiConsent } from '@/lib/account/consent'
import { GROWTH_OFFLINE } from '@/lib/account/growth'
import { definePanel, type Panel } from '@/lib/panels'
import { trainingShelfPanel } from '@/library/open'
import { thoughtPanel, thoughtSharePanel, topicPanel } from '@/library/thoughts/open'
import { planChangesPanel } from '@/plans/changes/open'
import { planSessionPanel } from '@/plans/session/open'
import { planSharePanel } from '@/sharing/plan/open'
import { profilePanel } from '@/profile/open'
import { segmentMakingPanel, segmentPanel, segmentPrivacyPanel, segmentReportPanel } from '@/segments/open'
import { apiKeysPanel, securityPanel } from '@/settings/access/open'
import { settingsPanel } from '@/settings/open'
import { strengthLogPanel } from '@/strength/log/open'
import { copiedLinkPanel } from './links/copied-link'
import { joinTeamPanel } from '@/teams/open'

/**
 * The dialog is passed as a function that imports it, so it is not among the static imports of
 * this module.
 */
const aiConsentPanel = definePanel('ai-consent', () => import('./AiConsentDialog.vue'))
// The watcher lives at module level and belongs to no component, so no unmounting stops it. A
// change to false calls nothing, so closing the dialog is not handled here.
watch(useAiConsent().aiConsentDialogOpen, (isOpen) => isOpen && aiConsentPanel.open())

/** What any screen can open over the view. Each panel exists only once. */
export const PANELS = [
  editPanel,
  pastePanel,
  devicesPanel,
  profilePanel,
  bodyPanel,
  strengthLogPanel,
  memoryPanel,
  replySharingPanel,
  trainingShelfPanel,
  topicPanel,
  thoughtPanel,
  thoughtSharePanel,
  planSessionPanel,
  draftSessionPanel,
  calendarExportPanel,
  planChangesPanel,
  joinTeamPanel,
  signupPanel,
  planSharePanel,
  inboxPanel,
  settingsPanel,
  segmentMakingPanel,
  segmentPrivacyPanel,
  segmentReportPanel,
  segmentPanel,
  securityPanel,
  apiKeysPanel,
  aiConsentPanel,
  copiedLinkPanel,
  picturePanel,
  ...(GROWTH_OFFLINE ? [] : [growthPanel]),
] as readonly Panel[]
