import { PUBLIC_SITE_ORIGIN } from './links'
import { isNativeApp, openExternalUrl } from './native'

/**
 * What the product says about itself in public, such as its subtitle, its legal pages and who operates it. A deployment
 * can set the VITE_ values.
 */

/** Shown with the product's name on public pages and in what runners share. */
export const PRODUCT_SUBTITLE = '跑途分析平台'

const given = import.meta.env

export const OPERATOR_NAME: string = given.VITE_OPERATOR_NAME || 'Strivon Running'
export const CONTACT_ADDRESS: string = given.VITE_CONTACT_ADDRESS || 'hello@strivon.example'
export const SITE_REGISTRATION_NUMBER: string = given.VITE_SITE_REGISTRATION_NUMBER || '京ICP备00000000号'
export const SITE_REGISTRATION_LOOKUP_URL: string =
  given.VITE_SITE_REGISTRATION_LOOKUP_URL || 'https://beian.miit.gov.cn/'
export const TEAM_SITE_URL: string = given.VITE_TEAM_SITE_URL || `${PUBLIC_SITE_ORIGIN}/team/`
export const ANDROID_DOWNLOAD_PAGE_URL: string =
  given.VITE_ANDROID_DOWNLOAD_PAGE_URL || `${PUBLIC_SITE_ORIGIN}/downloads/android/`

export const PRIVACY_POLICY_PATH = '/privacy-policy'
export const USER_AGREEMENT_PATH = '/user-agreement'

/** The native app opens the legal pages in a browser, which can't show the app's own files. */
export const legalPageUrl = (path: string) => (isNativeApp() ? PUBLIC_SITE_ORIGIN + path : path)

export const PRIVACY_POLICY_URL = legalPageUrl(PRIVACY_POLICY_PATH)
export const USER_AGREEMENT_URL = legalPageUrl(USER_AGREEMENT_PATH)

export const openPrivacyPolicy = () => openExternalUrl(PRIVACY_POLICY_URL)
export const openUserAgreement = () => openExternalUrl(USER_AGREEMENT_URL)
