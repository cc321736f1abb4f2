/*
 * Starts the sign-in screen in the page's `sign-in` element, with one connected client.
 */
import '../shared/ui/page/theme.css'
import '../shared/sign-in/sign-in.css'
import '../shared/platform/pwa.ts'
import { connect } from '../shared/platform/client.ts'
import { SignIn } from './sign-in.ts'

void new SignIn(document.getElementById('sign-in')!, connect()).start()
