// The service in small: a local gateway for `npm start` and for the tests. No administration, no federation, no scaling.
export { type Account, type Gateway, type GatewayOptions, startGateway } from './gateway'
