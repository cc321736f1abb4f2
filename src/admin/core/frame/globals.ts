import * as TovrenaMoney from '../../../shared/business/money.ts'
import * as TovrenaRoute from '../../../shared/platform/app-route.ts'
import * as TovrenaNative from '../../../shared/platform/native.ts'
import * as TovrenaCal from '../../../shared/rules/calendar/calendar.ts'
import * as TovrenaPrice from '../../../shared/rules/catalog/price.ts'
import * as TovrenaContacts from '../../../shared/rules/customers/contacts.ts'
import { STAGES, stageSteps } from '../../../shared/rules/customers/stage.ts'
import * as TovrenaDropoff from '../../../shared/rules/jobs/dropoff.ts'
import * as job from '../../../shared/rules/jobs/job.ts'
import * as TovrenaJobItems from '../../../shared/rules/jobs/job-items.ts'
import * as TovrenaPlace from '../../../shared/rules/jobs/place.ts'
import * as TovrenaLists from '../../../shared/rules/lists/lists.ts'
import * as TovrenaSearch from '../../../shared/rules/lists/search.ts'
import * as TovrenaPerms from '../../../shared/rules/settings/permissions.ts'
import * as TovrenaPrefs from '../../../shared/rules/settings/prefs.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import * as TovrenaLocale from '../../../shared/rules/values/locale.ts'
import * as TovrenaVehicleInfo from '../../../shared/rules/vehicles/vehicle-info.ts'
import * as TovrenaBusinessSwitch from '../../../shared/shell/business-switch.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import * as TovrenaTheme from '../../../shared/ui/page/theme.ts'

/** The page's modules under their names, for scripts outside the bundle. `more-globals.ts` adds those that can wait. */
Object.assign(window, {
  TovrenaBusinessSwitch,
  TovrenaCal,
  TovrenaContacts,
  TovrenaDropoff,
  TovrenaJob: { ...job, STAGES, stageSteps },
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
