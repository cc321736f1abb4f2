import * as namespaces from '../shared/namespaces.ts'
import { createDropdown, enhanceAllDropdowns } from '../shared/ui/fields/dropdown.ts'
import * as TovrenaSignature from '../shared/ui/fields/signature-pad.ts'
import * as TovrenaMyPay from './me/my-pay.ts'

/** Published after the first load: the page itself does without most of this until somebody opens a sheet. */
Object.assign(window, namespaces, { TovrenaSignature, TovrenaMyPay, createDropdown, enhanceAllDropdowns })
