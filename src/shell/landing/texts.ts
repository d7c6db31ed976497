/*
 * Holds the wording of the landing page and its sign-in card in Chinese and English, and settles
 * which of the two a visitor gets. `readLandingLocale` yields a locale, which is the key into
 * `LANDING_COPY`; `saveLandingLocale` stores a choice that the next read prefers to the browser's
 * language. The Chinese object sets the pattern: its type is what the English one must satisfy, so
 * a text that is absent or surplus in English fails type checking. Some entries are fragments,
 * such as the parts of the agreement line, so their spacing and word order belong to the language.
 */
import { PRODUCT_SUBTITLE } from '@/lib/host/site'
import { readStored, writeStored } from '@/lib/storage'
import { FOOTER_COPY } from '../footer-texts'

/** The landing page and its sign-in card speak two languages. */
export type LandingLocale = 'zh' | 'en'

/**
 * Reading and saving must share this key, or a saved choice would never be found again.
 */
const LOCALE_KEY = 'klvr.landingLocale'

/**
 * Decides in two steps: a stored choice first, then the browser's language. It doesn't store what
 * it detects, so until a choice is saved, a change of the browser's language still shows at the
 * next read.
 */
export function readLandingLocale(): LandingLocale {
  const stored = readStored(LOCALE_KEY)
  // The comparison also narrows the stored text to `LandingLocale`. Anything else, such as nothing
  // stored or an unknown value like 'fr', falls through to the browser's language.
  if (stored === 'zh' || stored === 'en') return stored
  // Only the beginning counts, in either case: 'zh-CN' and 'zh-Hant-TW' give 'zh', while 'en-US'
  // and 'fr' give 'en'. Where there is no `navigator` or no language, the optional chain ends in
  // undefined, which also means English.
  return globalThis.navigator?.language?.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

/**
 * Stores the bare word, without JSON, because `readLandingLocale` compares the stored text
 * directly with 'zh' and 'en'.
 */
export const saveLandingLocale = (locale: LandingLocale) => writeStored(LOCALE_KEY, locale)

/**
 * One entry of the feature list. The title and body are in the language of the copy that holds
 * them; the icon is the same in both.
 */
export interface LandingFeature {
  /**
   * This union is also the key type of `scenes`, so a new name needs a scene there before the
   * program type-checks.
   */
  icon: 'sync' | 'segments' | 'distance' | 'plan' | 'route' | 'ai' | 'team'
  title: string
  body: string
}

/**
 * Has no type annotation, because `LandingCopy` is derived from it. Plain texts widen to `string`,
 * which lets the English ones differ. Two entries need a cast: without it, `icon` would widen to
 * `string` and lose its link to `LandingFeature`, and `chineseOnlyNotice` would have the type
 * `null`, which leaves no room for the English notice.
 */
const zh = {
  switchTo: 'English',
  switchTitle: 'Switch to English',
  brand: 'Strivon',
  tagline: PRODUCT_SUBTITLE,
  hero: { titleTop: '练得怎么样', titleBottom: '跑完就知道' },
  site: { copy: '复制网址', miniHint: '在手机浏览器打开网页版', appLabel: '网页版' },
  featuresLabel: '功能介绍',
  features: [
    {
      icon: 'sync',
      title: '自动同步',
      body: 'Garmin、COROS、华为运动健康、Apple 健康、Suunto、Zepp、Polar 跑完自动传上来，也能导入 FIT、CSV、TCX。',
    },
    {
      icon: 'segments',
      title: '分段强度',
      body: '热身、主课、恢复、放松自动认出，强度从恢复到冲刺一眼看清。',
    },
    { icon: 'distance', title: '距离校正', body: '总距离和每圈一步校准，记录能合并也能裁剪。' },
    { icon: 'plan', title: '计划与完成', body: '跑完的课自动对上课表，都在一张日历上。' },
    { icon: 'route', title: '赛段路线', body: '推荐适合训练的路段，和队友、跑友比同一段的用时。' },
    { icon: 'ai', title: 'Orv教练', body: '练后复盘，调整后面的课，你点头才改。' },
    { icon: 'team', title: '跑团管理', body: '全团一份课表，谁练了、谁带伤，都看得见。' },
  ] as readonly LandingFeature[],
  registerCta: '注册并连接手表',
  install: { prefix: '手机端：', android: '下载 Android 版', ios: '下载 iPhone 版（TestFlight）' },
  footer: FOOTER_COPY.zh,
  card: {
    title: { login: '登录', register: '创建账户', forgot: '重置密码' },
    subtitle: { login: '欢迎回来', register: '账号注册', forgot: '输入注册邮箱接收验证码' },
    tab: { login: '登录', register: '注册' },
    chineseOnlyNotice: null as string | null,
    stillSignedIn: '你还登录着，只是暂时连不上。网络恢复后会自动进入。',
    submit: { login: '登录', register: '注册', forgot: '重置密码' },
    submitting: { login: '登录中...', register: '注册中...', forgot: '重置密码中...' },
    forgotLink: '忘记密码?',
    backToLogin: '返回登录',
    sendCode: '发送验证码',
    // A function, because the number stands at a different place in each language: 30 gives '30s
    // 后重发' here and 'Resend in 30s' in English.
    resendIn: (seconds: number) => `${seconds}s 后重发`,
    field: {
      username: '用户名',
      usernameOrEmail: '用户名或邮箱',
      password: '密码',
      passwordHint: '（8-128位）',
      nickname: '昵称',
      email: '邮箱',
      genderPlaceholder: '性别',
      male: '男',
      female: '女',
      avatarLabel: '头像',
      chooseAvatar: '选择头像',
      avatarPreparing: '处理中...',
      avatarPreviewAlt: '头像预览',
      clearAvatar: '清除',
      registeredEmail: '注册邮箱',
      emailCode: '邮箱验证码',
      newPassword: '新密码（8-128位）',
    },
    agreement: {
      prefix: '我已阅读并同意',
      agreement: '《服务协议》',
      join: '和',
      privacy: '《隐私政策》',
      suffix: '',
    },
    notice: {
      codeSent: '验证码已发至邮箱',
      resetDone: '密码已重置，请登录',
      registerDone: '注册成功，请登录',
      registerDoneAvatarFailed: '注册成功，头像上传失败，可稍后在设置上传',
    },
    error: {
      needAccountAndPassword: '请填写用户名或邮箱，以及密码',
      needNameAndPassword: '请填写用户名和密码',
      passwordLength: '密码需为 8-128 位',
      nameLength: '用户名需为 1-128 位',
      needNickname: '请填写昵称',
      needEmail: '请填写邮箱',
      badEmail: '邮箱格式不正确',
      needGender: '请选择性别',
      needCode: '请输入 6 位验证码',
      avatarUnusable: '图片无法处理，请更换',
      avatarPickerFailed: '无法打开图片选择器，请重试',
      needAgreement: '请先阅读并勾选同意《服务协议》和《隐私政策》',
    },
  },
}

/**
 * A key that is added, renamed or removed in `zh` changes this type, and `en` must follow. Only
 * the shape is compared: a feature left out of one list, or put in another order, raises no error.
 */
export type LandingCopy = typeof zh

/**
 * The features keep the order of the Chinese list, which has to be looked after by hand. The
 * password hint begins with a space because it follows a label; the full-width bracket in Chinese
 * needs none.
 */
const en: LandingCopy = {
  switchTo: '中文',
  switchTitle: '切换到中文',
  brand: 'Strivon',
  tagline: 'Run Route Analysis Platform',
  hero: { titleTop: 'Know how hard', titleBottom: 'that run really was' },
  site: {
    copy: 'Copy link',
    miniHint: 'Open in mobile browser for the web version',
    appLabel: 'On the web:',
  },
  featuresLabel: 'What it does',
  features: [
    {
      icon: 'sync',
      title: 'Automatic sync',
      body: 'Runs arrive from Garmin, COROS, Huawei Health, Apple Health, Suunto, Zepp and Polar, or as FIT, CSV and TCX files.',
    },
    {
      icon: 'segments',
      title: 'Segment intensity',
      body: 'Warm-up, work, recovery and cool-down are found for you, with intensities from recovery to sprint.',
    },
    {
      icon: 'distance',
      title: 'Distance correction',
      body: 'Correct the total or every lap in one step; merge records or trim them.',
    },
    {
      icon: 'plan',
      title: 'Plan and done',
      body: 'Each run finds its planned session, all on one calendar.',
    },
    {
      icon: 'route',
      title: 'Training segments',
      body: 'Stretches that suit your session, and the times of teammates and other runners on them.',
    },
    {
      icon: 'ai',
      title: 'AI coach',
      body: 'Reviews each run and adjusts the sessions that follow, once you agree.',
    },
    {
      icon: 'team',
      title: 'Running clubs',
      body: 'One schedule for the whole club, with who has trained and who is injured.',
    },
  ],
  registerCta: 'Sign up and connect your watch',
  install: {
    prefix: 'Mobile app:',
    android: 'Download for Android',
    ios: 'Download for iPhone (TestFlight)',
  },
  footer: FOOTER_COPY.en,
  card: {
    title: { login: 'Sign in', register: 'Create an account', forgot: 'Reset password' },
    subtitle: {
      login: 'Welcome back',
      register: 'Create an account',
      forgot: 'Enter your registered email for a code',
    },
    tab: { login: 'Sign in', register: 'Sign up' },
    chineseOnlyNotice:
      'The app itself is in Chinese only for now. You can sign up here in English, but every screen after you log in — and any error message from the server — will be in Chinese.',
    stillSignedIn: 'You are still signed in. This page goes on by itself once the connection is back.',
    submit: { login: 'Sign in', register: 'Sign up', forgot: 'Reset password' },
    submitting: { login: 'Signing in…', register: 'Signing up…', forgot: 'Resetting…' },
    forgotLink: 'Forgot password?',
    backToLogin: 'Back to sign in',
    sendCode: 'Send code',
    // `seconds` gets its type from `LandingCopy`, so it needs no annotation here.
    resendIn: (seconds) => `Resend in ${seconds}s`,
    field: {
      username: 'Username',
      usernameOrEmail: 'Username or email',
      password: 'Password',
      passwordHint: ' (8–128 characters)',
      nickname: 'Display name',
      email: 'Email',
      genderPlaceholder: 'Gender',
      male: 'Male',
      female: 'Female',
      avatarLabel: 'Profile picture',
      chooseAvatar: 'Choose image',
      avatarPreparing: 'Processing…',
      avatarPreviewAlt: 'Profile picture preview',
      clearAvatar: 'Clear',
      registeredEmail: 'Registered email',
      emailCode: 'Email code',
      newPassword: 'New password (8–128 characters)',
    },
    agreement: {
      prefix: 'I have read and agree to the',
      agreement: 'Terms of Service',
      join: 'and',
      privacy: 'Privacy Policy',
      suffix: '.',
    },
    notice: {
      codeSent: 'Code sent to your email.',
      resetDone: 'Password reset. Please sign in.',
      registerDone: 'Account created. You can sign in now.',
      registerDoneAvatarFailed: 'Account created, but avatar upload failed. Add it later in settings.',
    },
    error: {
      needAccountAndPassword: 'Enter your username or email, and your password.',
      needNameAndPassword: 'Enter your username and password.',
      passwordLength: 'Password must be 8–128 characters.',
      nameLength: 'Username must be 1–128 characters.',
      needNickname: 'Enter a display name.',
      needEmail: 'Enter your email.',
      badEmail: 'Invalid email address.',
      needGender: 'Select a gender.',
      needCode: 'Enter the 6-digit code.',
      avatarUnusable: 'Image cannot be processed. Try another.',
      avatarPickerFailed: 'Could not open image picker. Try again.',
      needAgreement: 'Please read and tick the box to accept the Terms of Service and Privacy Policy first.',
    },
  },
}

/**
 * Any `LandingLocale` finds its copy here without a fallback. A third language would fail type
 * checking until it has an entry, but the comparisons in `readLandingLocale` would have to be
 * extended by hand.
 */
export const LANDING_COPY: Record<LandingLocale, LandingCopy> = { zh, en }
