import { readonly, ref } from 'vue'
import { consentApi, type ConsentClient } from '../api/consents'
import { dataOf, setAiConsentRequiredHandler, unwrapEnvelope } from '../requests/http'
import { AI_CONSENT_VERSION, PRIVACY_POLICY_VERSION, USER_AGREEMENT_VERSION } from '../host/legal'
import { isAndroidApp, isInMiniProgram, isIosApp } from '../host/native/platform'
import { onAccountChange } from '../session'
import { readStored, writeStored } from '../storage'

export function consentClientKind(): ConsentClient {
  if (isAndroidApp()) return 'ANDROID'
  if (isIosApp()) return 'IOS'
  return isInMiniProgram() ? 'MINIPROGRAM' : 'WEB'
}

// ---- User agreement and privacy policy ----

const LEGAL_KEY = 'klvr.legalConsentGiven'
const LEGAL_VERSIONS = `${USER_AGREEMENT_VERSION}|${PRIVACY_POLICY_VERSION}`

/** The runner accepted the legal texts before signing in; this is recorded afterwards, without asking again. */
export const markLegalConsentPending = () => void writeStored(LEGAL_KEY, LEGAL_VERSIONS, 'session')

export function takeLegalConsentPending(): boolean {
  const versions = readStored(LEGAL_KEY, 'session')
  writeStored(LEGAL_KEY, null, 'session')
  return versions === LEGAL_VERSIONS
}

export async function recordLegalConsents() {
  const client = consentClientKind()
  unwrapEnvelope(await consentApi.record('USER_AGREEMENT', USER_AGREEMENT_VERSION, true, client))
  return consentApi.record('PRIVACY_POLICY', PRIVACY_POLICY_VERSION, true, client)
}

// ---- Data processing by AI: it needs the runner's consent ----

/** Null if unknown; then the service is asked. */
const aiConsentGranted = ref<boolean | null>(null)
const aiConsentDialogOpen = ref(false)

let userId: number | null = null
/** The read that is running; its answer is ignored if the consent or the runner changes meanwhile. */
let refresh: ReturnType<typeof consentApi.status> | null = null
let question: { answer: Promise<boolean>; settle: (accepted: boolean) => void } | null = null

export const aiConsentStorageKey = (id: number, version = AI_CONSENT_VERSION) =>
  `klvr.aiConsentGranted:${id}:${version}` as const

function setAiConsentUser(id: number | null) {
  if (id !== userId) beginFor(id)
}

const resetAiConsent = () => beginFor(null)
onAccountChange(resetAiConsent)

function beginFor(id: number | null) {
  userId = id
  refresh = null
  answerQuestion(false)
  aiConsentGranted.value = id !== null && readStored(aiConsentStorageKey(id)) === '1' ? true : null
}

function applyAiConsentStatus(granted: boolean) {
  refresh = null
  aiConsentGranted.value = granted
  if (userId !== null) writeStored(aiConsentStorageKey(userId), granted ? '1' : null)
}

async function refreshAiConsent(): Promise<boolean | null> {
  const reading = (refresh ??= consentApi.status())
  try {
    const data = await dataOf(reading)
    if (refresh === reading) applyAiConsentStatus(data.aiDataProcessing.granted)
  } catch {
    // If the consent is still unknown, the next action asks the service again.
    if (refresh === reading) refresh = null
  }
  return aiConsentGranted.value
}

async function setAiConsent(granted: boolean) {
  const answer = await consentApi.record(
    'AI_DATA_PROCESSING',
    AI_CONSENT_VERSION,
    granted,
    consentClientKind(),
  )
  applyAiConsentStatus(unwrapEnvelope(answer).data.aiDataProcessing.granted)
}

/** Call this before any data is sent to an AI, and continue only if the answer is true. */
async function ensureAiConsent(): Promise<boolean> {
  const asker = userId
  if (aiConsentGranted.value === null) await refreshAiConsent()
  if (userId !== asker) return false
  if (aiConsentGranted.value) return true
  if (!question) {
    let settle = (_accepted: boolean) => {}
    const answer = new Promise<boolean>((resolve) => {
      settle = resolve
    })
    question = { answer, settle }
    aiConsentDialogOpen.value = true
  }
  return question.answer
}

function answerQuestion(accepted: boolean) {
  aiConsentDialogOpen.value = false
  question?.settle(accepted)
  question = null
}

/** Takes the dialog's answer. If a yes can't be recorded, this throws, and the dialog stays open. */
async function settleAiConsentDialog(accepted: boolean) {
  if (accepted) await setAiConsent(true)
  answerQuestion(accepted)
}

/** The service refused because of a missing consent, so the next action asks the runner. */
const markAiConsentMissing = () => applyAiConsentStatus(false)
setAiConsentRequiredHandler(markAiConsentMissing)

export const useAiConsent = () => ({
  aiConsentGranted: readonly(aiConsentGranted),
  aiConsentDialogOpen: readonly(aiConsentDialogOpen),
  setAiConsentUser,
  applyAiConsentStatus,
  refreshAiConsent,
  setAiConsent,
  ensureAiConsent,
  settleAiConsentDialog,
  markAiConsentMissing,
  resetAiConsent,
})
