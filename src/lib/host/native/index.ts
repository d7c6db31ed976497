export {
  captureMiniProgramEntryFlag,
  isAndroidApp,
  isAppleBrowser,
  isInMiniProgram,
  isInstalledWebApp,
  isIosApp,
  isIphoneWebApp,
  isMessengerBrowser,
  isNativeApp,
  isStandaloneDisplay,
} from './platform'
export {
  appPlugin,
  applyIosViewportFix,
  configureStatusBar,
  exitAndroidApp,
  getLaunchUrl,
  lockPortraitOnSmallScreens,
  nativePlugins,
  onAppStateChange,
  onAppUrlOpen,
  onHardwareBack,
  onNativeKeyboard,
} from './app'
export { secureStorage } from './secure-storage'
export { copyText, readClipboardText } from './clipboard'
export {
  classifyPickerError,
  pickerErrorText,
  pickFiles,
  pickImages,
  pickSingleImage,
  toPickedFile,
} from './pickers'
export {
  loadMiniProgramSdk,
  navigateMiniProgram,
  openMiniProgramLinkPage,
  openMiniProgramSavePage,
  openMiniProgramSharePage,
  postMiniProgramShareMessage,
  shareLinkPath,
  shareToMiniProgram,
  type MiniProgramShare,
} from './mini-program'
export {
  closeInAppBrowser,
  openExternalUrl,
  openLinkFromMiniProgram,
  rerouteExternalLinkClicks,
} from './outside-links'
