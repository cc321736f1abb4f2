import type { Db } from '../platform/client.ts'
import type { IconName } from '../ui/page/icons.ts'

/** What an app hands the shell once. The shell only draws and calls back. */
export interface ShellOptions {
  /** The section menu of the top bar. */
  sections: readonly ShellEntry[]
  /** The drawer's sections. */
  manage: readonly ShellEntry[]
  foot?: readonly ShellEntry[]
  /** Without any there is no Add button. */
  addActions?: readonly ShellAction[]
  canAccess: (view: string) => boolean
  go: (view: string) => void
  onAdd?: (action: string) => void
  onLogout: () => void
  search?: (text: string) => readonly SearchResult[]
  bell?: { count: () => number; renderInto: (element: HTMLElement) => void }
  identity: ShellIdentity
  clock?: ShellClock
  messageCenter?: { onOpen: () => void; count: number }
  businessSwitch?: { db: Db; currentId: string; mayLeave?: () => Promise<boolean> }
  /** What the business card opens. */
  onBusiness?: () => void
  version: string
}

export interface ShellEntry {
  view: string
  label: string
  icon: IconName
}

export interface ShellAction {
  action: string
  label: string
  icon: IconName
}

export interface SearchResult {
  kind: 'job' | 'customer'
  title: string
  subtitle: string
  open: () => void
}

export interface ShellIdentity {
  businessName: string
  businessLogoUrl?: string | null
  userName: string
  role: string
}

export interface ShellClock {
  on: boolean
  /** Whether the person is on the clock could not be read yet. */
  unknown?: boolean
  /** Times and durations arrive as the texts to show. */
  since?: string | null
  today?: string | null
  busy?: boolean
  /** The business does not track hours. */
  hidden?: boolean
  onToggle: () => void
  onLunch?: () => void
  lunch?: { on: boolean; since?: string | null; busy?: boolean }
}
