import * as namespaces from '../shared/namespaces.ts'

/** Published after the first load: the page itself does without most of this until somebody opens a sheet. */
Object.assign(window, namespaces)
