export type {} // declares only what the dialogs are opened with

declare module '../../app/modals' {
  interface Modals {
    transactionDetails: { id: string }
    voucherDetails: { reference: string }
    voucherPayment: { reference: string }
  }
}
