export const invoices = {
  addMoreWorkFail: 'Could not load the client. Check your connection and try again.',
  addMoreWorkNoClient: 'This invoice has no client to book against.',
  allDates: 'All dates',
  allItems: 'All items',
  alreadyLocked: 'Already Locked',
  alreadyLockedBody: 'This invoice is paid, void, refunded, or processing. Refreshing now.',
  alreadyPaid: 'This invoice was already paid.',
  archiveJobConfirm: 'Archive "{name}" — {amount}?',
  bookedExtra: "When it's done, tap Invoice on it and it'll be added to Invoice #{number}.",
  bookedExtraGeneric: "When it's done, tap Invoice on it and it'll be added to the invoice.",
  bulkSendReview: 'Review {count} first',
  bulkSendStrip: 'Want to bulk send?',
  cannotDeleteBody:
    "This job has a payment that's paid or still settling — it can't be archived. Void the invoice first if you need to.",
  cannotDeleteTitle: 'Cannot Delete',
  cannotVoid: 'Cannot Void',
  cannotVoidBody:
    'This invoice has been paid, refunded or disputed, or a payment is processing, so it cannot be voided.',
  chargeAlreadyPaid: 'Already paid.',
  chargeAutopayLabel: 'Charge AutoPay',
  chargeAutopaySub: 'Card on file — charge it now',
  chargedTitle: 'Charged',
  chargeErrAdminRequired: 'Only the account owner can charge a saved card.',
  chargeErrAlreadySettling:
    "A payment for this invoice is already settling. It'll show as paid once the bank confirms it.",
  chargeErrAuthRequired:
    "The client's bank wants them to approve this payment. Send them a payment link so they can confirm it.",
  chargeErrAutopayNotEnabled:
    "AutoPay charging isn't enabled for your account. The business owner can turn it on in Settings → Team.",
  chargeErrCardDeclined:
    "The client's bank declined the card. They'll need to sort it out with their bank, or use another card.",
  chargeErrCardsOff:
    "Cards are swapped to PayTo, so this saved card can't be charged. Send the invoice and your client pays by PayTo.",
  chargeErrCheckoutActive:
    'This invoice already has a payment in progress. Wait for it to finish before charging again.',
  chargeErrClientMissing: "This job has no client attached, so there's nothing to charge.",
  chargeErrExpiredCard: "The client's card has expired. Send them a setup link to add a new one.",
  chargeErrIncorrectCvc:
    "The card's security code was rejected. Send the client a setup link to re-enter it.",
  chargeErrInsufficientFunds: 'The card was declined — not enough funds. Ask the client to use another card.',
  chargeErrInvalidAmount: "That charge amount isn't valid. Check the invoice total.",
  chargeErrInvoiceChanged: 'This invoice was just changed. Check its total and try again.',
  chargeErrInvoiceNotFound: 'That invoice no longer exists. Pull down to refresh.',
  chargeErrJobInvoiceMismatch: "This job and invoice don't match. Pull down to refresh and try again.",
  chargeErrJobNotFound: 'That job no longer exists. Pull down to refresh.',
  chargeErrLegacyAuthority: "This client's saved payment setup is out of date. Send them a new setup link.",
  chargeErrMandateInvalid: "The client's payment authority is no longer valid. Send them a new setup link.",
  chargeErrNetTooLow: 'This amount is too small to charge — the card fees would be more than the payout.',
  chargeErrOnlineOff:
    'Online payments are off, so nothing can be charged. Send the invoice and your client pays by bank transfer. Turn them back on in Settings > Payments.',
  chargeErrOverLimit:
    "This charge is over the client's authorised limit of {limit}. Raise it in Client Details and send them a new AutoPay link, or send a payment link instead.",
  chargeErrOverOperatorLimit:
    'This charge is over your AutoPay limit of {limit}. Raise it in Settings, or send a payment link instead.',
  chargeErrProcessing: 'The card network had a problem processing this. Try again in a minute.',
  chargeErrServer: 'Something went wrong on our side. Nothing was charged — try again in a moment.',
  chargeErrSetupRequired: 'This client has no saved payment method. Send them a setup link first.',
  chargeErrStripeNotOnboarded:
    "Your Stripe setup isn't finished. Finish it in Settings → Payments before charging a card.",
  chargeFailedGeneric: 'Could not process charge.',
  chargeFailedTitle: 'Charge Failed',
  chargeUnconfirmed:
    'The client may have been charged. Once you have signal, check this invoice before you take the payment another way.',
  chargeFailedUnknown: 'Unknown error. Try resending the invoice.',
  chargePrepareFailed: 'Could not prepare charge. Try resending the invoice.',
  chargeProcessing: 'Payment processing — bank is settling.',
  chargeProcessingDetailed:
    'Payment processing — the bank is settling it. The invoice will show paid once it clears.',
  chargeSuccess: 'Payment successful.',
  chargingNow: 'Processing payment now…',
  clearFilters: 'Clear filters',
  clearSearch: 'Clear search',
  clientTold: 'I told them the total',
  copiedLink: 'Invoice link copied to clipboard.',
  couldNotDeleteJob: 'Could not delete job.',
  couldNotOpenPaymentSheet: "Couldn't open the payment sheet.",
  couldNotProcessTheCharge: 'Could not process the charge.',
  couldNotResolveAccount: 'Could not resolve your account. Reconnect and try again.',
  couldNotStartPayment: "Couldn't start the payment. Check your signal and try again.",
  couldNotSyncInvoiceStatus: 'Could not sync invoice status.',
  couldNotUpdateInvoiceStatus: 'Could not update invoice status.',
  couldNotUpdateStatus: 'Could not update status.',
  couldNotVoidInvoiceBody: 'Could not void invoice.',
  couldNotVoidInvoiceTitle: 'Could Not Void Invoice',
  couldNotVoidTitle: 'Could Not Void Invoice',
  couldntMarkPaid: "Couldn't Mark as Paid",
  couldntTake: "Couldn't Take Payment",
  deleteAnyway: 'Delete Anyway',
  deleteCompletedJobMessage:
    'This removes {amount} of completed work for "{name}" from your history, income totals and tax reports. If it\'s a cash job you\'ve been paid for, use Mark Paid instead.',
  deleteCompletedJobTitle: 'Delete Completed Job?',
  deleteQueuedAllFuture: 'This visit and its future visits will be deleted when signal returns.',
  deleteQueuedOne: 'Job will be deleted when signal returns.',
  deliveryRecordFailed: "Couldn't update delivery history. Your invoice link is still ready to send.",
  emailAlreadyQueued: "This invoice's email is already on its way. It will be sent in a moment.",
  emailWaits: "The email can't go out yet. It goes by itself, usually by tomorrow.",
  emailed: 'Emailed',
  emailedSms: 'Emailed + texted',
  empty: 'No jobs found.',
  emptyOwed: 'No unpaid invoices in this period.',
  emptyPaid: 'No paid jobs in this period yet.',
  emptySearch: 'Nothing matches that search in this period.',
  emptyToInvoice: 'Nothing to invoice in this period. Jobs you complete show up here.',
  exportAccountantDialogTitle: 'Export Accountant File',
  exportFailed: 'Export Failed',
  exportTooLong: 'More than {most} records are too many for one file.',
  futureVisitsKeptTitle: 'Future Visits Kept',
  getPaidLabel: 'Get Paid',
  holdOwed: 'Owed',
  holdPaid: 'Paid',
  holdToInvoice: 'To Invoice',
  holdWont: "Won't Invoice",
  invoiceStillLiveTitle: 'Invoice Still Live',
  loadMore: 'Load more',
  markedPaidCheckTitle: 'Marked Paid — Check This',
  markedPaidWarningTitle: 'Marked Paid — Check This',
  markPaidSub: 'They paid you outside Tavrel',
  markUnpaid: 'Mark Unpaid',
  movePaymentStatusTo: 'Move {name} to:',
  newInvoice: 'New Invoice',
  noClientToCharge: 'No client on this invoice to charge.',
  noDataToExport: 'No invoices found to export.',
  noInvoiceToView: 'There is no invoice attached to this work.',
  noInvoiceToVoid: 'This job has no invoice to void.',
  openFailed: 'Could not open the invoice. Please try again.',
  owed: 'Owed',
  paid: 'Paid',
  paidJobTitle: 'Paid Job',
  paidViaStripeLabel: 'Paid via Stripe',
  paymentConfirmed: 'Payment confirmed — the invoice will show paid in a moment.',
  paidMeanwhile: 'This job was invoiced and marked paid meanwhile. Nothing was changed.',
  paymentInProgressEdit: "A payment is in progress on this invoice, so it can't be edited right now.",
  paymentTaken: 'Payment Taken',
  predatesInPersonPayments:
    'This invoice is older than in-person payments. Send the client its payment link instead.',
  reconcile: 'Reconcile',
  reconcileAcceptUnsupported:
    "This invoice's total can't be changed here (prepaid visits, a seasonal plan, or lines that don't add up). Choose Paid in full, or edit the invoice first.",
  reconcileAccountCurrency:
    "Use a {currency} bank account. If a client paid less than the invoice, you choose how it's recorded.",
  reconcileAccountCurrencyAny:
    "Use a bank account in your business currency. If a client paid less than the invoice, you choose how it's recorded.",
  reconcileAiLimited:
    "You've reached the limit for reading PDF and photo statements. Try again later, or upload a CSV.",
  reconcileAiReadNote: 'A PDF or photo is read by an AI service and not kept.',
  reconcileAiSuggested: 'suggested by AI',
  reconcileAiUnavailable:
    "Reading PDF and photo statements isn't available right now. Try again in a few minutes, or upload a CSV.",
  reconcileAlreadyRecorded: 'Already recorded',
  reconcileAlreadyTicked: 'Already ticked above',
  reconcileAmountMismatch:
    "The selected invoice totals don't equal this deposit. Nothing from this deposit was marked paid.",
  reconcileChooseDifferentFile: 'Choose a different file',
  reconcileChoosePhoto: 'Choose a photo from your gallery',
  reconcileClientChanged: 'That client changed since matching. Upload the statement again.',
  reconcileCombined: 'Exactly covers these two invoices',
  reconcileConfirmNote: 'Nothing is marked paid until you confirm.',
  reconcileCreditUsed: "This deposit has already been reconciled. It can't be used to pay another invoice.",
  reconcileCurrencyMismatch:
    "This statement's currency doesn't match your business. Use a bank account in your business currency; currency conversion isn't supported.",
  reconcileDataDetails: 'How matching and data handling work',
  reconcileDebitsIgnored: {
    one: ', and {count} debit was ignored.',
    other: ', and {count} debits were ignored.',
  },
  reconcileDirectionBody:
    'Banks mark money in and money out differently. Tap the group that came into your account.',
  reconcileDirectionTitle: 'Which of these are deposits?',
  reconcileDoneButton: 'DONE',
  reconcileDuplicateRows: 'Repeated lines left out: {count}',
  reconcileErrorTitle: "Couldn't do it",
  reconcileEverythingElse: 'Everything else',
  reconcileFailedList: '{count} failed:',
  reconcileFileNotStored:
    "We don't keep your file, and the app deletes its copy from this phone once it's read. Only the deposits you confirm are recorded, so none is counted twice. A PDF or photo is sent to an outside AI service to be read. For a CSV, AI may only help rank the suggestions.",
  reconcileFileSkipped: {
    one: "{count} line couldn't be read and was left out.",
    other: "{count} lines couldn't be read and were left out.",
  },
  reconcileFileSuspect:
    'This statement may have been read wrongly. Check each line against it before you confirm.',
  reconcileFileTooBig:
    'That file is too big. A CSV must be under 1 MB and a PDF or photo under 10 MB. Try a shorter date range.',
  reconcileFileTooLarge:
    'That file is too big. A CSV must be under 1 MB and a PDF or photo under 10 MB. Try a shorter date range.',
  reconcileFileTypesNote:
    'A CSV, a PDF or a photo (JPEG or PNG) of a statement or remittance advice. One file at a time, up to 250 lines.',
  reconcileFileUnverified:
    "This statement doesn't print a total to check against, so nothing is selected for you: compare each line with the statement, then tick the ones that match.",
  reconcileFileVerified: 'The deposits read add up to the total printed on the statement.',
  reconcileIncomeBody:
    'Creates a paid, never-sent invoice dated to this deposit. Nothing is sent to the client.',
  reconcileIncomeTitle: 'Record {received} from {client} as income?',
  reconcileIncomeTwice:
    'Was it for invoices, perhaps also someone else’s? Then mark those paid in Invoices instead. If you record it here too, the money counts twice.',
  reconcileInvalidDate:
    'A payment date is in the future or before the invoice existed. Check the statement dates and selected invoice.',
  reconcileInvoiceChanged:
    'An invoice was paid, changed or removed since matching. Upload the statement again to refresh the results.',
  reconcileInvoicesMarkedPaid: {
    one: '{count} invoice marked paid',
    other: '{count} invoices marked paid',
  },
  reconcileJobChanged: 'That visit was changed or paid since matching. Upload the statement again.',
  reconcileKeepOpen: 'Keep the app open — almost there.',
  reconcileMarkCountPaid: 'MARK {count} PAID',
  reconcileMarkingPaidProgress: 'Marking paid… {done}/{total}',
  reconcileMarkVisitPaid: 'Mark visit paid',
  reconcileMatchedCount: 'Matched ({count})',
  reconcileMatchingBody:
    'Reading the file, finding deposits, matching your open invoices. Usually under half a minute.',
  reconcileMatchingTitle: 'Matching…',
  reconcileNeedsAi:
    'PDFs and photos are only read if you allow it. You can upload a CSV from your bank instead, or mark the invoices paid yourself.',
  reconcileNeedsAttention: {
    one: '{count} needs attention:',
    other: '{count} need attention:',
  },
  reconcileNeedsLookCount: 'Needs a look ({count})',
  reconcileNegativeDeposits: 'These negative amounts are deposits',
  reconcileNoDescription: '(no description)',
  reconcileNoFilePicker:
    "This app build doesn't include the file picker yet — install the latest app build to use Reconcile.",
  reconcileNoSureMatches: 'No sure matches in this statement.',
  reconcileNotAnInvoice: 'Not an invoice',
  reconcileNotAStatement: "That file doesn't look like a bank statement CSV.",
  reconcileNotEnabled: "Reconcile isn't switched on for this account yet.",
  reconcileNotRead: "This file hasn't been read",
  reconcileNothingSelected: 'NOTHING SELECTED',
  reconcileOwnerRequired:
    'Only the business owner or office staff can reconcile payments. Sign in with an account that has billing access.',
  reconcilePaidHistory: 'A similar payment is already recorded — check carefully',
  reconcilePaymentBusy:
    'A card payment or AutoPay is queued or processing for this invoice. Let it finish or resolve it before recording a bank payment.',
  reconcilePhotoFormat: "That photo format can't be read. Take a new photo, or share it as a JPEG or PNG.",
  reconcilePositiveDeposits: 'These positive amounts are deposits',
  reconcilePrepaidVisitsUsed:
    'Some prepaid visits were used. Correct the visit credits before marking this invoice unpaid.',
  reconcilePrepaidWarning:
    "Payment recorded, but prepaid visit credit needs attention. Contact support before billing the client's next visit.",
  reconcileProcessingRetry:
    'The invoice this deposit names is locked while a payment is processed. Try again later.',
  reconcileProposalExpired:
    'These matches have expired or belong to another sign-in. Upload the statement again to refresh them.',
  reconcileRateLimited:
    "You've reached the statement upload limit. Wait an hour before trying again; if you've uploaded 60 times today, try tomorrow.",
  reconcileReadAfterAll: 'Read it after all',
  reconcileReadError: 'Something went wrong reading the file.',
  reconcileReadFailed: "Couldn't read that statement. Check your signal and try again.",
  reconcileReadingFileBody:
    'Reading your statement with AI, finding deposits, matching your open invoices. A PDF or photo can take a minute or two.',
  reconcileReasonAmount: 'Exact amount, one open invoice',
  reconcileReasonPayer: 'Known payer, exact amount',
  reconcileReasonReference: 'Invoice number in the deposit',
  reconcileReceiptChanged:
    'This deposit was reconciled before, but that invoice has since changed. Review the invoice before making another correction.',
  reconcileRecordIncome: 'Record as income',
  reconcileReferenceConflict:
    'This deposit names a different or closed invoice. Check that reference before selecting.',
  reconcileRemittanceDateAssumed:
    'No payment date is printed, so these invoices will be marked paid as of today.',
  reconcileRemittanceFrom: 'Remittance advice from {payer}.',
  reconcileRemittanceFutureDated: 'This advice is dated {date}, which is still to come.',
  reconcileRemittanceReference: 'Payment reference {reference}.',
  reconcileRemittanceSuspect:
    'This remittance advice may have been read wrongly. Check each line against it before you confirm.',
  reconcileRemittanceUnverified:
    "{lines} invoice lines read by AI. The advice doesn't print a total to check against, so nothing is selected for you: compare each line with the advice, then tick the ones that match.",
  reconcileRemittanceVerified:
    '{lines} invoice lines read, adding up to the printed total. Each line is matched to the invoice it names. This records what the advice says was paid; check your bank for the deposit.',
  reconcileRestoreConflict:
    'This paid invoice changed after reconciliation. Correct it before marking unpaid.',
  reconcileRetrySave: 'Could not save this answer. Tap to retry.',
  reconcileSameAmount: 'Same amount — check the payer',
  reconcileSavingAnswer: 'Saving your answer…',
  reconcileSelectionChanged:
    'Your selection or billing account changed. Review the selected invoices before confirming.',
  reconcileSettledAsAccept: 'This payment was already recorded, as paid with a discount.',
  reconcileSettledAsExact:
    'This deposit was already recorded another way. Nothing changed; check the invoice.',
  reconcileSettledAsFull: 'This payment was already recorded, as paid in full.',
  reconcileShortAccept: 'Paid {received} · {discount} discount',
  reconcileShortAi: 'Payer looks like this client, paid less than the invoice',
  reconcileShortBody:
    "{received} arrived for {invoice}, which is {total}. A discount brings the invoice to {received}; paid in full keeps it at {total}. We'll remember your answer.",
  reconcileShortBodyNoAccept:
    "{received} arrived for {invoice}, which is {total}. Paid in full keeps the invoice at {total}. A discount is unavailable for this invoice. We'll remember your answer for next time.",
  reconcileShortChoseAccept: 'Paid {received} with a discount',
  reconcileShortChoseFull: 'Paid in full',
  reconcileShortFull: 'Paid in full ({total})',
  reconcileShortKnown: 'Known payer, paid less than the invoice',
  reconcileShortName: 'Same name, paid less than the invoice',
  reconcileShortNotThis: 'Not this invoice',
  reconcileShortPrepaidNote: 'Paid in full credits all {count} prepaid visits on this invoice.',
  reconcileShortReference: 'Invoice number in the deposit, paid less than the invoice',
  reconcileShortRejected: 'Not this invoice. It stays open.',
  reconcileShortRememberedAccept:
    '{client} paid {amount} before and you added a discount. This matches that.',
  reconcileShortRememberedFull:
    '{client} paid {amount} before and you marked it paid in full. This matches that.',
  reconcileShortTap: 'Tap to choose how to record it',
  reconcileShortTitle: 'Is this invoice paid?',
  reconcileStatementUnreadable:
    "We couldn't read deposits from that PDF or photo. Try a clearer, straight-on photo, or export a CSV.",
  reconcileStripePayoutsAside: {
    one: ', {count} Stripe payout set aside',
    other: ', {count} Stripe payouts set aside',
  },
  reconcileTakePhoto: 'Take a photo of the statement',
  reconcileTooManyCredits: 'This file has more than 250 deposits. Export a shorter date range and try again.',
  reconcileTotalReconciled: '{amount} reconciled',
  reconcileTruncated:
    'This file was too long, so only part of it was read. Use a shorter date range for the rest.',
  reconcileTryAnotherFile: 'TRY ANOTHER FILE',
  reconcileUnknownOutcome:
    "Confirmation wasn't received. This payment may have been recorded. Re-upload the statement to check safely before making a manual change.",
  reconcileUnmatchedDeposits: {
    one: '{count} other deposit matched nothing',
    other: '{count} other deposits matched nothing',
  },
  reconcileUnmatchedHelp: 'No matching invoice. Check this transfer in your bank.',
  reconcileUnsupportedFormat:
    "We couldn't identify deposits in this CSV. Export transactions with a date, description and amount, or separate deposit and withdrawal columns. You can also upload a PDF or a photo of the statement.",
  reconcileUpdateRequired: 'Install the latest Tavrel update, then reopen Reconcile Payments.',
  reconcileUploadBody:
    'Upload a bank statement and we match its deposits to your unpaid invoices. A remittance advice works too: the invoices it lists are matched by number.',
  reconcileUploadButton: 'UPLOAD STATEMENT',
  reconcileUploadIntro: "Match bank deposits, or a payer's remittance advice, to unpaid invoices.",
  reconcileUploadTitle: 'Upload your bank statement',
  reconcileVisitTitle: '{client} paid {received} — mark the {date} visit paid?',
  reminded: 'Reminded {date}',
  reports: 'Reports',
  resendFailed: 'Could not resend. Check your connection and try again.',
  resendRecently: 'An invoice email was sent recently. Wait a minute before sending again.',
  resendUnconfirmed:
    "We couldn't confirm this email went out. It may have. Check your sent emails before sending it again.",
  search: 'Search name, service or invoice #',
  seasonalBillingDescription: 'Seasonal Billing',
  selectPeriod: 'Select Period',
  separateSeriesKeptTitle: 'Separate Series Kept',
  sharedLink: 'Link shared',
  sharingUnavailable: 'Sharing is not available on this device',
  sheet: {
    addMoreWork: 'Add More Work',
    addPhotos: 'Add Photos',
    addPhotosSub: 'Shows on their invoice — no resend needed',
    copyLink: 'Copy Payment Link',
    downloadPdf: 'Download PDF',
    editResend: 'Edit & Resend',
    markPaid: 'Mark Paid',
    raiseLimit: 'Raise it in the client’s details',
    resend: 'Resend Invoice',
    sendAgain: 'Send again',
    sendInvoice: 'Send Invoice',
    smsFollowUp: 'SMS Follow-up',
    takePayment: 'Take Payment',
    viewInvoice: 'View Invoice',
    voidInvoice: 'Void Invoice',
    withCardFee: '{amount} by card or AutoPay, with the fee',
  },
  sms: 'Texted',
  statusReadOnly:
    'This payment status is managed by its payment record. You can view the invoice without changing the payment.',
  syncError: 'Sync Error',
  takePaymentNoInvoice: 'No invoice found for this job.',
  takePaymentSub: 'Card or Apple/Google Pay — in person',
  thisInvoiceAlreadyPaid: 'This invoice is already paid.',
  title: 'Invoices & Tax',
  toInvoice: 'To Invoice',
  undoPaymentBody: '{name} — {amount} will move back to {bucket}.',
  undoPaymentConfirm: 'Undo payment',
  undoPaymentTitle: 'Undo this payment?',
  unknownClient: 'Unknown client',
  updatePaymentStatusTitle: 'Update Payment Status',
  voidBlockedPaidOrProcessing:
    "This invoice can't be voided — it has been paid or refunded, a payment is still processing, or the bank is deciding a dispute. Refresh to see its current state.",
  voidConfirmBody: 'Void this invoice and return the job to To Invoice?',
  voidFailedFallback: 'Refresh and try again.',
  voidMissingReference: 'That invoice is missing its reference. Refresh and try again.',
  voidRefreshRetry: 'Refresh and try again.',
  weeklyAvgLine: 'Weekly avg: {symbol}{x} · {symbol}{y} this year',
};
