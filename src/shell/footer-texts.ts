/*
 * Holds the footer's texts in Chinese and English, with the operator's name shared by both.
 */
import { OPERATOR_NAME } from '@/lib/host/site'

const zh = {
  product: '产品',
  android: '下载 Android 版',
  ios: '下载 iPhone 版（TestFlight）',
  about: '团队官网',
  legal: '条款',
  privacy: '隐私政策',
  agreement: '服务协议',
  contact: '联系',
  contactUs: '联系我们',
  operator: OPERATOR_NAME,
}

/**
 * Derived from the Chinese texts, so a key added there is a type error until the English ones have
 * it too.
 */
export type FooterCopy = typeof zh

/** Separate from the landing page's texts, which signed-in runners don't need. */
export const FOOTER_COPY: Record<'zh' | 'en', FooterCopy> = {
  zh,
  en: {
    product: 'Product',
    android: 'Android app',
    ios: 'iPhone app (TestFlight beta)',
    about: 'About the team',
    legal: 'Legal',
    privacy: 'Privacy Policy',
    agreement: 'Terms of Service',
    contact: 'Contact',
    contactUs: 'Contact us',
    operator: OPERATOR_NAME,
  },
}
