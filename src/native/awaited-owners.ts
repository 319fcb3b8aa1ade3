/**
 * Owners of members of `LumoraNativeApp` whose modules don't stand yet. Who builds one declares it
 * there and takes its entry away here; the facade then has the member without further ado.
 */
type Answer = Promise<unknown>;

/**
 * Only types, with no effect at run time. The owners and their members are optional, so a caller
 * needs ?. on both and has to cope with undefined as the answer.
 */
declare global {
  interface Window {
    LmrNativeApk?: {
      attachApkGate?(): unknown;
      apkGate?: { localName: string; localCode: number; apkFileName: string };
      isExternalApkHref?(href: string): boolean | undefined;
      openExternalUrl?(url: string, fileName?: string): Answer;
      installLatestApk?(): Answer;
      downloadApkIfNewer?(): Promise<boolean>;
      showApkRequiredPrompt?(options?: object): void;
      isAutoApkDownload?(): boolean;
      setAutoApkDownload?(on: boolean): void;
      formatRemoteShellLabel?(): string;
      getAboutDualVersions?(): Record<'betaName' | 'betaOta' | 'stableName' | 'stableOta', string>;
      /**
       * May give undefined in place of a promise. An await takes both, but a chained then needs ?.
       * before it.
       */
      resolveApkRequired?(options?: { force?: boolean }): Promise<boolean> | undefined;
      hasOptionalUpdate?(): boolean;
      getUpdateState?(): Record<string, unknown>;
      promptApkIfRequired?(): void;
      getInstalledVersionCode?(): Promise<number>;
      /**
       * As with resolveApkRequired, there may be no promise at all.
       */
      getInstalledAppInfo?(): Promise<{ code: number; name: string }> | undefined;
      formatInstalledShellLabel?(info?: object): string;
    };
    LmrNativeOta?: {
      ensureAppConfigForOta?(): void;
      loadOtaEngine?(): Answer;
      beginPageContext?(): void;
      hydrateOtaRevisionFromMeta?(): void;
      rememberPageBootRevision?(): void;
      bindOtaBackgroundReady?(): void;
      bindOtaLifecycleCheck?(): void;
      bootstrapBuildInfoUi?(): void;
      scheduleBootOtaBehindCheck?(): void;
      consumePendingBackgroundHot?(): void;
      checkOtaHotUpdate?(options?: { from?: string; force?: boolean; reloadAfter?: boolean }): Answer;
      kickOtaEscape?(from: string): unknown;
      isOtaHotChecking?(): boolean;
      /**
       * Null comes from the member itself, undefined from ?. when the member is absent, so compare
       * with == null or test for truth.
       */
      getOtaDownloadProgress?(): Record<string, unknown> | null;
      hasPendingOtaReload?(): boolean;
      adoptPageBootRevision?(revision: string): void;
      reloadAppliedOta?(options?: object): void;
    };
  }
}

/**
 * Makes a module of a file that has no other import or export. Without it declare global is an
 * error, and Answer would be a global type.
 */
export {};
