/*
 * Shows, links and unlinks the Square account of a business. Each action finds the business
 * through ownerOf first, and connecting and disconnecting end in status, so the answer is read
 * back from what was stored. The token and the location name go through saveSecrets, while the
 * switch, both ids and the environment are columns of business_settings.
 */
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { byAction, text } from './lib/fields.ts'
import { ownerOf } from './lib/owner.ts'
import { hintOf, saveSecrets, secretsOf } from './lib/secrets.ts'
import { squareLocations } from './lib/square.ts'

async function status(call: Call) {
  const business = await ownerOf(call)
  const secrets = await secretsOf(call.db, business.business_id)
  return {
    connected: business.square_enabled,
    environment: business.square_environment,
    locationName: secrets.square_location_name ?? '',
    locationId: business.square_location_id ?? '',
    tokenHint: hintOf(secrets.square_access_token),
    appId: business.square_app_id ?? '',
  }
}

async function connect(call: Call) {
  const { business_id } = await ownerOf(call)
  const appId = text(call.body.appId)
  const token = text(call.body.accessToken)
  // Whatever is not 'sandbox', an absent value included, counts as production.
  const environment = text(call.body.environment) === 'sandbox' ? 'sandbox' : 'production'
  if (!appId || !token) throw new Refusal(400, 'Enter the Application ID and the Access token.')
  const locations = squareLocations(token)
  const wanted = text(call.body.locationId)
  // With two locations and no locationId nothing is stored yet: the caller gets the list and asks
  // again with one id. A single location is taken without asking.
  if (!wanted && locations.length > 1) return { needsLocation: true, locations }
  const location = wanted ? locations.find((known) => known.id === wanted) : locations[0]
  if (!location) throw new Refusal(400, 'This account has no such location.')

  await saveSecrets(call.db, business_id, { square_access_token: token, square_location_name: location.name })
  await call.db.query(
    `update business_settings set square_enabled = true, square_app_id = $2, square_location_id = $3,
      square_environment = $4 where business_id = $1`,
    [business_id, appId, location.id, environment],
  )
  return status(call)
}

async function disconnect(call: Call) {
  const { business_id } = await ownerOf(call)
  await saveSecrets(call.db, business_id, { square_access_token: null, square_location_name: null })
  // square_environment keeps its value, so status goes on reporting the one chosen last.
  await call.db.query(
    `update business_settings set square_enabled = false, square_app_id = null, square_location_id = null
      where business_id = $1`,
    [business_id],
  )
  return status(call)
}

export default byAction<object>({
  status,
  connect,
  disconnect,
}) satisfies ServerFunction
