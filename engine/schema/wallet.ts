/*
 * Declares the calls for wallet accounts, transfers, transactions, vouchers, identity checks and
 * links to brands. Each pairs a request number and fields with an answer number and fields, some
 * of those shapes being imported because they are defined elsewhere. The answer number follows no
 * formula: 149 is answered by 150, but 173 by 159 and 251 by 215, so it has to be looked up and
 * not computed.
 */
import {
  checkAuthenticationAnswer,
  checkPersonalInfoAnswer,
  getInfoByQrCodeAnswer,
  getVoucherAnswer,
  VoucherItem,
  WalletAccount,
  WalletTenant,
  WalletTransaction,
  WalletTransactionInfo,
  walletTransferByQRCodeRequest,
  walletTransferByUserRequest,
  walletTransferToBankRequest,
} from './chosen-numbers'
import { bool, i32, i64, list, ms, of, rpc, str } from './codec'
import { WalletBrandItem } from './structs'

/**
 * The empty answer carries no data, so a reply confirms the call without returning the changed
 * account.
 */
export const ChangeAccountDescription = rpc(4024, 'ChangeAccountDescription', { accountNumber: str(1), description: str(2) }, 3448, {})
export const CloseAccount = rpc(4023, 'CloseAccount', { thirdId: i64(1) }, 3447, {})
/**
 * Field 2 is skipped between thirdId and thirdName; numbering by position would shift every later
 * field. The answer's date is a string, not an ms value.
 */
export const CreateThirdAccount = rpc(
  4022,
  'CreateThirdAccount',
  { thirdId: i64(1), thirdName: str(3), currency: str(4), description: str(5) },
  3446,
  { accountNumber: str(1).as('hidden'), reference: str(2).as('hidden'), date: str(3).as('hidden') },
)
export const GetThirdAccounts = rpc(4025, 'GetThirdAccounts', { thirdId: i64(1) }, 3449, {
  accounts: list(of(1, WalletAccount).as('hidden')),
  count: i64(2).as('hidden'),
})
export const GetWalletTenants = rpc(137, 'GetWalletTenants', {}, 139, { tenants: list(of(1, WalletTenant).as('hidden')) })
/**
 * The answer's fields are numbered 10 and 8, in that order, so the numbers and not the layout
 * decide which is which.
 */
export const GetWalletTransaction = rpc(171, 'GetWalletTransaction', { rid: i64(1) }, 172, {
  stateCode: str(10).as('hidden'),
  reference: str(8).as('hidden'),
})
export const GetWalletTransactionInfo = rpc(174, 'GetWalletTransactionInfo', { id: i64(1) }, 175, {
  transactionInfo: of(1, WalletTransactionInfo).as('hidden'),
})
export const LoadWalletAccounts = rpc(131, 'LoadWalletAccounts', {}, 132, { accounts: list(of(1, WalletAccount).as('hidden')) })
/**
 * Five values go in but just the two names come back; the rest have to be read through
 * WalletUserInfo.
 */
export const SetWalletUserInfo = rpc(
  147,
  'SetWalletUserInfo',
  {
    firstName: str(1).as('hidden'),
    lastName: str(2).as('hidden'),
    nationalCode: str(3).as('hidden'),
    shebaCode: str(4).as('hidden'),
    cardNumber: str(5).as('hidden'),
  },
  148,
  { firstName: str(1).as('hidden'), lastName: str(2).as('hidden') },
)
export const UserInfoByQRCode = rpc(153, 'UserInfoByQRCode', { qrCode: str(1) }, 154, { recipientName: str(1).as('hidden') })
/**
 * The amount is a string here, unlike the i64 amounts of CreateVoucher, so it must be formatted by
 * the caller. The answer is a URL for the payment, not a finished charge.
 */
export const WalletCharge = rpc(133, 'WalletCharge', { tenantCode: str(1), username: str(2), amount: str(3), callbackUrl: str(4) }, 136, {
  paymentUrl: str(1).as('hidden'),
})
export const WalletQRCode = rpc(149, 'WalletQRCode', { currencyCode: str(1) }, 150, { qrCode: str(1).as('hidden') })
/**
 * Pages by offset and limit: with a limit of 20, the third page starts at offset 40. The optional
 * accountNumber is field 5 although it is written before ascending, field 3.
 */
export const WalletTransactions = rpc(
  157,
  'WalletTransactions',
  { offset: i64(1), limit: i64(2), accountNumber: str(5).opt, ascending: bool(3) },
  158,
  { transactions: list(of(1, WalletTransaction).as('hidden')), count: i64(2).as('hidden') },
)
/**
 * Keeps the paging fields of WalletTransactions under the same numbers and adds filters. A filter
 * left out differs from one sent as false, and transactionTypes has no optional mark, so no choice
 * of type is an empty list. The answer has the same two fields but its own number, 159, against
 * 158.
 */
export const WalletTransactionsEx = rpc(
  173,
  'WalletTransactionsEx',
  {
    offset: i64(1),
    limit: i64(2),
    accountNumber: str(5).opt,
    ascending: bool(3),
    includeDone: bool(4).opt,
    includePending: bool(6).opt,
    includeCanceled: bool(7).opt,
    fromDate: ms(9).opt,
    toDate: ms(10).opt,
    voucherReference: str(11).opt,
    transactionTypes: list(str(12)),
  },
  159,
  { transactions: list(of(1, WalletTransaction).as('hidden')), count: i64(2).as('hidden') },
)
/**
 * The three transfer calls take different imported requests but all answer with a trackingCode at
 * field 1, so their results can be handled alike.
 */
export const WalletTransferByQRCode = rpc(151, 'WalletTransferByQRCode', walletTransferByQRCodeRequest, 152, {
  trackingCode: str(1).as('hidden'),
})
export const WalletTransferByUser = rpc(155, 'WalletTransferByUser', walletTransferByUserRequest, 156, {
  trackingCode: str(1).as('hidden'),
})
export const WalletTransferToBank = rpc(160, 'WalletTransferToBank', walletTransferToBankRequest, 170, {
  trackingCode: str(1).as('hidden'),
})
/**
 * Fields 1 to 5 match the SetWalletUserInfo request number for number, and status is added at 6;
 * keep both lists in step.
 */
export const WalletUserInfo = rpc(140, 'WalletUserInfo', {}, 146, {
  firstName: str(1).as('hidden'),
  lastName: str(2).as('hidden'),
  nationalCode: str(3).as('hidden'),
  shebaCode: str(4).as('hidden'),
  cardNumber: str(5).as('hidden'),
  status: i32(6).as('hidden'),
})
export const ChangeVoucherStatus = rpc(1506, 'ChangeVoucherStatus', { reference: str(1), statusType: str(2) }, 3490, {})
export const CheckAuthentication = rpc(192, 'CheckAuthentication', {}, 68, checkAuthenticationAnswer)
export const CheckPersonalInfo = rpc(125, 'CheckPersonalInfo', { serialNumber: str(1).as('masked') }, 67, checkPersonalInfoAnswer)
/**
 * Limits and effective dates are optional, so a voucher can be requested without them, whereas
 * amounts, currencyCode and accountNumber have no optional mark. Note that maxAmount is field 9
 * and minAmount 10, the maximum first.
 */
export const CreateVoucher = rpc(
  1505,
  'CreateVoucher',
  {
    name: str(1),
    description: str(2),
    maximumUsage: i64(3).opt,
    fromEffectiveDate: ms(4).opt,
    toEffectiveDate: ms(5).opt,
    sumAmountTarget: i64(6).opt,
    amounts: list(i64(7)),
    currencyCode: str(8),
    maxAmount: i64(9).opt,
    minAmount: i64(10).opt,
    accountNumber: str(11),
  },
  3489,
  { result: str(1).as('hidden') },
)
/**
 * First of two steps: the reference it returns has its counterpart in the request of
 * VerifyEnrollOtherWalletToBrand, so the caller must keep it until then.
 */
export const EnrollOtherWalletToBrand = rpc(4019, 'EnrollOtherWalletToBrand', { brandCode: str(1), loginType: str(2) }, 3443, {
  reference: str(1).as('hidden'),
})
export const GetInfoByQrCode = rpc(4017, 'GetInfoByQrCode', { reference: str(1) }, 3441, getInfoByQrCodeAnswer)
export const GetVoucher = rpc(251, 'GetVoucher', { reference: str(1) }, 215, getVoucherAnswer)
export const GetWalletRelationshipBrand = rpc(4018, 'GetWalletRelationshipBrand', {}, 3442, {
  brands: list(of(1, WalletBrandItem).as('hidden')),
})
export const RemoveOtherWalletFromBrand = rpc(4021, 'RemoveOtherWalletFromBrand', { brandCode: str(1) }, 3445, {})
/**
 * The otp is required, while password and confirmPassword may both be left out. The shape does not
 * compare the two passwords.
 */
export const VerifyEnrollOtherWalletToBrand = rpc(
  4020,
  'VerifyEnrollOtherWalletToBrand',
  { reference: str(1), otp: str(2).as('masked'), password: str(3).opt.as('masked'), confirmPassword: str(4).opt.as('masked') },
  3444,
  {},
)
/**
 * Uses the same offset and limit paging as the transaction calls, here with an optional creation
 * date range.
 */
export const Vouchers = rpc(
  255,
  'Vouchers',
  {
    offset: i64(1),
    limit: i64(2),
    reference: str(3).opt,
    name: str(4).opt,
    fromCreateDate: ms(5).opt,
    toCreateDate: ms(6).opt,
    accountNumber: str(7).opt,
  },
  214,
  { vouchers: list(of(1, VoucherItem).as('hidden')), count: i64(2).as('hidden') },
)
/**
 * The birthDate is a string while other dates in these requests use ms, so a timestamp does not
 * fit. The answer is a single flag.
 */
export const WalletStartAuthentication = rpc(
  109,
  'WalletStartAuthentication',
  { nationalCode: str(1).as('masked'), birthDate: str(2) },
  66,
  {
    status: bool(1).as('hidden'),
  },
)
