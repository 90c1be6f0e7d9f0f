import { bankFeedCountry, isAuBankFeeds } from './bankFeedRegion';
import { getRegion } from '@/core/backend/state';
import { getCachedCountry, isStaff, isOwner } from '@/core/identity';
import { settings } from '@/core/settings';
import { paymentSheetCapable } from './paymentSheet';
import { canPickDocuments } from '@/platform/documents';

// What screens may offer to the signed-in member, on this build and in the business's region.

type Id = string | null | undefined;

export const canTakePayment = (userId: Id): boolean =>
  !!userId && settings.inPersonPaymentUserIds().includes(userId) && isStaff() && paymentSheetCapable();

export const canReconcile = (userId: Id): boolean => !!userId && canPickDocuments();

export const canUploadContractPdf = (): boolean => canPickDocuments();

export const canUseContracts = (businessId: Id): boolean => !!businessId && isStaff();

/** The US region serves businesses of other countries too. */
export const isUsBankFeedBusiness = (): boolean => getRegion() === 'US' && getCachedCountry() === 'US';

export const canSeeBankFeedSample = (userId: Id): boolean =>
  !!userId && isOwner() && (isUsBankFeedBusiness() || isAuBankFeeds());

export const canLinkBank = (userId: Id): boolean => !!userId && isOwner() && bankFeedCountry() !== null;

export const canSeeBankFeedWalkthrough = (userId: Id): boolean =>
  !!userId && isStaff() && bankFeedCountry() !== null;
