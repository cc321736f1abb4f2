import { defineConfig, devices } from '@playwright/test'
import './tests/moment.ts'
import { lightChromium } from './scripts/chromium.ts'

/**
 * The address bar of a whole Chromium keeps two pages ready for its suggestions, which cost every journey a second. The
 * setting replaces Playwright's own; what of that concerns journeys stands here too.
 */
const WITHOUT = [
  'ScriptStreaming',
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'ThirdPartyStoragePartitioning',
]

export default defineConfig({
  testDir: 'tests',
  outputDir: 'test-results',
  // A busy machine takes several times as long as a quiet one, and nothing is wrong with what it shows.
  timeout: 120_000,
  expect: { timeout: 15_000 },
  // Each worker runs a whole system with a database of its own: on eight cores more of them only wait for each other.
  workers: process.env.WORKERS ? Number(process.env.WORKERS) : 5,
  forbidOnly: Boolean(process.env.CI),
  // One that passes the second time is named "flaky" at the end.
  retries: 1,
  reporter: [['list']],
  use: {
    ...devices['Desktop Chrome'],
    viewport: { width: 1440, height: 900 },
    locale: 'en-US',
    timezoneId: 'America/New_York',
    // Pages are asked from the server under test and not from a worker of an earlier test.
    serviceWorkers: 'block',
    // What can't be pressed by then never can, and the second try needn't wait for the whole journey's time.
    actionTimeout: 30_000,
    screenshot: 'only-on-failure',
    // What fades or slides in can't be pressed until it stands, and has no contrast yet.
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: {
      executablePath: lightChromium(),
      // Pages live for seconds: making their code faster takes longer than it saves.
      args: ['--process-per-site', `--disable-features=${WITHOUT}`, '--js-flags=--no-opt --no-maglev'],
    },
  },
})
