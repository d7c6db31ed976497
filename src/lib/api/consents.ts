/*
 * Reads and records the runner's consents; both calls answer with the whole `ConsentStatus`, so
 * the answer to `record` can replace an earlier status without another request.
 */
import { backgroundOptions, get, post } from '../requests/requests'

export type ConsentType = 'USER_AGREEMENT' | 'PRIVACY_POLICY' | 'AI_DATA_PROCESSING'
export type ConsentClient = 'ANDROID' | 'IOS' | 'MINIPROGRAM' | 'WEB'

/** What the runner has agreed to. `granted` is about the current version. */
export interface ConsentStatus {
  userAgreement: { granted: boolean }
  privacyPolicy: { granted: boolean; currentVersion?: string | null }
  aiDataProcessing: { granted: boolean }
}

export const consentApi = {
  status: () => get<ConsentStatus>('/user/consents', backgroundOptions),
  // A refusal or withdrawal takes the same call, with `granted` false.
  record: (type: ConsentType, version: string, granted: boolean, client: ConsentClient) =>
    post<ConsentStatus>('/user/consents', { type, version, granted, client }),
}
