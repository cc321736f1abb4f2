import * as TovrenaMoney from '../../shared/business/money.ts'
import * as TovrenaRoute from '../../shared/platform/app-route.ts'
import * as TovrenaNative from '../../shared/platform/native.ts'
import * as TovrenaCal from '../../shared/rules/calendar.ts'
import * as TovrenaContacts from '../../shared/rules/contacts.ts'
import * as TovrenaDropoff from '../../shared/rules/dropoff.ts'
import * as TovrenaJob from '../../shared/rules/job.ts'
import * as TovrenaJobItems from '../../shared/rules/job-items.ts'
import * as TovrenaLists from '../../shared/rules/lists.ts'
import * as TovrenaLocale from '../../shared/rules/locale.ts'
import * as TovrenaPerms from '../../shared/rules/permissions.ts'
import * as TovrenaPlace from '../../shared/rules/place.ts'
import * as TovrenaPrefs from '../../shared/rules/prefs.ts'
import * as TovrenaPrice from '../../shared/rules/price.ts'
import * as TovrenaSearch from '../../shared/rules/search.ts'
import * as TovrenaTZ from '../../shared/rules/tz.ts'
import * as TovrenaVehicleInfo from '../../shared/rules/vehicle-info.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import * as TovrenaBusinessSwitch from '../../shared/ui/business-switch.ts'
import * as TovrenaTheme from '../../shared/ui/theme.ts'

/** The page's modules under their names, for scripts outside the bundle. `more-globals.ts` adds those that can wait. */
Object.assign(window, {
  TovrenaBusinessSwitch,
  TovrenaCal,
  TovrenaContacts,
  TovrenaDropoff,
  TovrenaJob,
  TovrenaJobItems,
  TovrenaLists,
  TovrenaLocale,
  TovrenaMoney,
  TovrenaNative,
  TovrenaPerms,
  TovrenaPlace,
  TovrenaPrefs,
  TovrenaPrice,
  TovrenaRoute,
  TovrenaSearch,
  TovrenaShell,
  TovrenaTheme,
  TovrenaTZ,
  TovrenaVehicleInfo,
})
