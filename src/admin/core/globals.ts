import * as TovrenaRoute from '../../shared/platform/app-route.ts'
import * as TovrenaNative from '../../shared/platform/native.ts'
import * as TovrenaLocale from '../../shared/rules/locale.ts'
import * as TovrenaPerms from '../../shared/rules/permissions.ts'
import * as TovrenaPrefs from '../../shared/rules/prefs.ts'
import * as TovrenaSearch from '../../shared/rules/search.ts'
import * as TovrenaTZ from '../../shared/rules/tz.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import * as TovrenaBusinessSwitch from '../../shared/ui/business-switch.ts'
import * as TovrenaTheme from '../../shared/ui/theme.ts'
import * as TovrenaMoney from './money.ts'

/** The page's modules under their names, for scripts outside the bundle. */
Object.assign(window, {
  TovrenaBusinessSwitch,
  TovrenaLocale,
  TovrenaMoney,
  TovrenaNative,
  TovrenaPerms,
  TovrenaPrefs,
  TovrenaRoute,
  TovrenaSearch,
  TovrenaShell,
  TovrenaTheme,
  TovrenaTZ,
})
