import { buildSettings } from './build-settings';

/** The addresses that the native shell works with. */
export interface AppConfig {
  apiBase: string;
  contentApiBase: string;
  syncApiBase: string;
  /** The app page, relative to the web root of the bundle. */
  localAppUrl: string;
  /** Where a plain browser is sent. */
  remoteUrl: string;
  otaManifestUrl: string;
  otaBundleBase: string;
  legalPrivacyUrl: string;
  legalTermsUrl: string;
  mediaBase: string;
}

declare global {
  interface Window {
    /** Missing on the app page until the update controller loads it: read it when it is needed. */
    LMR_APP_CONFIG?: AppConfig;
  }
}

export function installAppConfig(): void {
  const { apiBase, mediaBase } = buildSettings;
  window.LMR_APP_CONFIG = {
    apiBase,
    contentApiBase: `${apiBase}/api/content`,
    syncApiBase: `${apiBase}/sync/api`,
    localAppUrl: 'app/lumora/index.html',
    remoteUrl: `${apiBase}/`,
    otaManifestUrl: `${apiBase}/api/native-ota-manifest.php`,
    otaBundleBase: `${apiBase}/app/mobile/native/`,
    legalPrivacyUrl: `${apiBase}/legal/privacy.html`,
    legalTermsUrl: `${apiBase}/legal/terms.html`,
    mediaBase,
  };
}
