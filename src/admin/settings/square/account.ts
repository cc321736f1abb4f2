import { callManageSquare } from '../../../shared/business/backend.ts'
import type { Environment } from '../../../shared/platform/square-web.ts'
import { takeColumns } from '../../core/settings-row.ts'

/** The business's own account with the card processor. Its access token is only ever sent, never answered. */

export interface SquareStatus {
  connected: boolean
  environment: Environment
  locationName: string
  locationId: string
  /** The end of the stored token. */
  tokenHint: string
  appId: string
}

export interface Location {
  id: string
  name: string
}

interface SquareCalls {
  status: { fields: object; answer: SquareStatus }
  connect: {
    fields: { appId: string; accessToken: string; environment: Environment; locationId?: string }
    /** An account with several locations has to be told which one takes the payments. */
    answer: SquareStatus | { needsLocation: true; locations: Location[] }
  }
  disconnect: { fields: object; answer: SquareStatus }
}

/** Each answer that says how things stand switches the card forms of this console on or off. */
export async function manageSquare<Action extends keyof SquareCalls>(
  action: Action,
  fields: SquareCalls[Action]['fields'],
): Promise<SquareCalls[Action]['answer']> {
  const answer = (await callManageSquare(action, fields)) as unknown as SquareCalls[Action]['answer']
  if (!('needsLocation' in answer)) {
    takeColumns({
      square_enabled: answer.connected,
      square_app_id: answer.appId,
      square_location_id: answer.locationId,
      square_environment: answer.environment,
    })
  }
  return answer
}
