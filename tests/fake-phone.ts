/*
 * Stands in for the native side of Capacitor, so that a page in a plain browser behaves as if it
 * ran in the phone app. Plugin calls go from the page through `nativePromise` to `askPhone`, which
 * runs in the test process, where they are recorded and answered. Events take the other way, from
 * `emit` to the listeners held in the page. Calls and answers outlast a reload, while listeners
 * begin anew with each document.
 */
import type { Page } from '@playwright/test'

export interface PhoneCall {
  plugin: string
  method: string
  options: Record<string, unknown>
}

const PLUGINS: Record<string, string[]> = {
  App: ['minimizeApp'],
  BarcodeScanner: [
    'isSupported',
    'isGoogleBarcodeScannerModuleAvailable',
    'installGoogleBarcodeScannerModule',
    'requestPermissions',
    'removeListener',
    'scan',
  ],
  Browser: ['open'],
  Filesystem: ['writeFile'],
  PushNotifications: ['checkPermissions', 'requestPermissions', 'register'],
  Share: ['share'],
  SplashScreen: ['hide'],
  StatusBar: ['setStyle', 'setBackgroundColor'],
}

/** The phone shell around a page: records what the page asks of the phone and plays the phone's events. */
export class FakePhone {
  readonly calls: PhoneCall[] = []
  /** What the phone answers, by "Plugin.method"; an Error makes the call fail. */
  readonly answers: Record<string, unknown> = {
    'PushNotifications.checkPermissions': { receive: 'denied' },
  }

  private constructor(private readonly page: Page) {}

  /** Comes before the page is opened. */
  static async around(
    page: Page,
    options: { platform?: 'android' | 'ios'; without?: string[] } = {},
  ): Promise<FakePhone> {
    const phone = new FakePhone(page)
    await page.exposeFunction('askPhone', (plugin: string, method: string, given: Record<string, unknown>) => {
      phone.calls.push({ plugin, method, options: given })
      // Looked up at the time of the call, so a test can change an answer while the page is open.
      // Without an entry the call resolves to undefined.
      const answer = phone.answers[`${plugin}.${method}`]
      if (answer instanceof Error) throw answer
      return answer
    })
    // A plugin left out here gets no header, and by its header the page knows that the phone has
    // it.
    const plugins = Object.entries(PLUGINS).filter(([name]) => !options.without?.includes(name))
    await page.addInitScript(installBridge, { platform: options.platform ?? 'android', plugins })
    return phone
  }

  /** The options of every call of a method, oldest first. */
  asked(plugin: string, method: string): Record<string, unknown>[] {
    return this.calls.filter((call) => call.plugin === plugin && call.method === method).map((call) => call.options)
  }

  async emit(plugin: string, event: string, data: unknown): Promise<void> {
    // With 'App' and 'backButton' the name is "App.backButton", just as `nativeCallback` joins it;
    // if nobody listens, nothing happens.
    await this.page.evaluate(([name, detail]) => (window as unknown as Bridge).playPhoneEvent(name, detail), [
      `${plugin}.${event}`,
      data,
    ] as const)
  }

  async pressBack(canGoBack = false): Promise<void> {
    await this.emit('App', 'backButton', { canGoBack })
  }
}

interface Bridge {
  askPhone(plugin: string, method: string, options: unknown): Promise<unknown>
  playPhoneEvent(name: string, data: unknown): void
}

/** Runs in the page: the marks and functions by which the plugins' own code finds a native bridge. */
function installBridge({ platform, plugins }: { platform: string; plugins: [string, string[]][] }): void {
  // Playwright sends this function to the page as source text, so values from the module have to
  // come in as arguments.
  const bridge = window as unknown as Bridge
  const listeners: { name: string; hear: (data: unknown) => void }[] = []
  bridge.playPhoneEvent = (name, data) => {
    for (const listener of listeners) if (listener.name === name) listener.hear(data)
  }
  // Capacitor tells the platform by these objects. `addListener` has no `rtype`, which leads it to
  // `nativeCallback` instead of `nativePromise`, so listening doesn't show up in `calls`.
  Object.assign(window, platform === 'ios' ? { webkit: { messageHandlers: { bridge: {} } } } : { androidBridge: {} }, {
    Capacitor: {
      PluginHeaders: plugins.map(([name, methods]) => ({
        name,
        methods: [{ name: 'addListener' }, ...methods.map((method) => ({ name: method, rtype: 'promise' }))],
      })),
      nativePromise: (plugin: string, method: string, options: unknown) =>
        bridge.askPhone(plugin, method, options ?? {}),
      // The new length of the list serves as the callback's id: "1" for the first listener, "2"
      // for the next.
      nativeCallback: (
        plugin: string,
        _addListener: string,
        { eventName }: { eventName: string },
        hear: (data: unknown) => void,
      ) => String(listeners.push({ name: `${plugin}.${eventName}`, hear })),
    },
  })
}
