/**
 * Stands in an item of which somebody gets only its place among others, since it is hidden from him. The service writes it for such
 * readers and never stores it. Whatever is written back with it was made without the rest, so the service keeps that.
 */
export const WITHHELD = 'is_withheld'
