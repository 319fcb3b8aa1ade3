/**
 * Where the servers are. The build takes the values from its environment (LUMORA_MAIN_HOST …).
 * Unset addresses are those of the server that the page itself comes from.
 */
export interface BuildSettings {
  /** Domain name of the main web host. */
  mainHost: string;
  /** Host name of the web domain that carries nothing but this app. */
  standaloneHost: string;
  /** The server API on the main host, an absolute URL. */
  apiBase: string;
  /** Serves covers and avatars. */
  mediaBase: string;
  /** The socket for new messages, "wss://…/ws/notifications"; empty for the one on the API's host. */
  socketUrl: string;
  /** The origin under which the native shell serves its own pages. */
  nativeOrigin: string;
  /** The origin of public links, such as those that are shared. */
  publicOrigin: string;
  /** Folder of the agreements and policies, with a slash at its end; empty for the one below the API. */
  legalBase: string;
  /** Name under which the makers are found in WeChat. */
  contactWechat: string;
  /** Who runs the service, who hosts it, and under which numbers it is registered. */
  operatorName: string;
  operatorHost: string;
  siteFiling: string;
  appFiling: string;
  /** Where the numbers can be looked up. */
  filingRegister: string;
  /** Domain of the object storage's provider, our own host name for it, and our hosts below that domain (with commas). */
  storageDomain: string;
  storageHost: string;
  storageBuckets: string;
  /** Hosts that once served the themes, with commas. */
  formerSkinHosts: string;
  /** Name of the app's package on the phone. */
  packageName: string;
  /** User ids (with commas) of owners who may write to whoever takes system messages only. */
  ownerAccounts: string;
}

declare const __SETTINGS__: Partial<BuildSettings> | undefined;

function ownOrigin(): string {
  const { origin } = location;
  return origin && origin !== 'null' ? origin : '';
}

export const buildSettings: Readonly<BuildSettings> = {
  mainHost: 'lumora.example',
  standaloneHost: 'lumora-listen.example',
  apiBase: `${ownOrigin()}/lumora`,
  mediaBase: `${ownOrigin()}/lumora`,
  socketUrl: '',
  nativeOrigin: ownOrigin(),
  publicOrigin: ownOrigin(),
  legalBase: '',
  contactWechat: 'lumora-demo',
  operatorName: '示例文化有限公司',
  operatorHost: '示例云',
  siteFiling: '示例ICP备00000000号-1',
  appFiling: '示例ICP备00000000号-2A',
  filingRegister: 'https://filing.example/',
  storageDomain: 'object-storage.example',
  storageHost: 'files.lumora-listen.example',
  storageBuckets: '',
  formerSkinHosts: '',
  packageName: 'example.lumora.app',
  ownerAccounts: '',
  ...(typeof __SETTINGS__ === 'undefined' ? {} : __SETTINGS__),
};
