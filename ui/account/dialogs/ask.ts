export { ask } from '../../../app/modals'
