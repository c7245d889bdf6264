// Whether somebody is there: the page marks nothing as read without him, and the engine tells others that he has gone.

/** Milliseconds after the last thing that his hands did. */
export const IDLE_AFTER = 180_000
/** What hands do. Programs scroll lists, too, but not the whole page. */
export const ACTIVITY = ['click', 'mousemove', 'mouseenter', 'keydown', 'scroll', 'wheel', 'touchmove', 'touchstart']
