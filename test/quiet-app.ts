const nothing = () => {};

/** Members of the app's facade that do nothing, for a test to add its own members to. */
export const QUIET_APP = {
  isNativePlayerUiOpen: () => false,
  isNativeOverlayReady: () => false,
  nativeOverlayCapable: () => false,
  prepareNativePlayerOpen: () => false,
  canCacheAudio: () => true,
  readNativeSession: () => '',
  nativeRequestHeaders: () => ({}),
  closeNativePlayerUi: nothing,
  concealWebPlayerPage: nothing,
  endNativePlayerSheetChrome: nothing,
  leaveNativeSurface: nothing,
  openNativeWebSheet: nothing,
  pingHomeReady: nothing,
  revealHomeAfterPaint: nothing,
  scheduleReleaseNativePlayerSheet: nothing,
  setNativeActionChrome: nothing,
  setNativeGlBg: nothing,
  setNativePlayerUiSuspended: nothing,
  settleWebFullPlayerAccept: nothing,
  stopAmbient: async () => {},
  syncNativeCloudChrome: nothing,
  updateNativePlayerUi: nothing,
};
