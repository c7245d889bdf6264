// The slices that are there from the first moment. Those of a feature come with its code.
import '../frame/brand-configs'
import '../frame/sidebar'
import '../frame/ui'
import '../history/dialogs-progress'
import '../modals'
