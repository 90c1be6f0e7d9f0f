import { bankFeedCountry, isAuBankFeeds } from './bankFeedRegion';
import { getRegion } from '@/core/backend/state';
import { getCachedCountry, isOwnerOrOffice, isOwner } from '@/core/identity';
import { buildSettings } from '@/core/buildSettings';
import { paymentSheetCapable } from './paymentSheet';
import { canPickDocuments } from '@/platform/documents';

// What screens may offer to the signed-in member, on this build and in the business's region.

type Id = string | null | undefined;

export const canTakePayment = (userId: Id): boolean =>
  !!userId &&
  buildSettings.inPersonPaymentUserIds().includes(userId) &&
  isOwnerOrOffice() &&
  paymentSheetCapable();

export const canReconcile = (userId: Id): boolean => !!userId && canPickDocuments();

export const canUploadContractPdf = (): boolean => canPickDocuments();

export const canUseContracts = (businessId: Id): boolean => !!businessId && isOwnerOrOffice();

/** The US region serves businesses of other countries too. */
export const isUsBankFeedBusiness = (): boolean => getRegion() === 'US' && getCachedCountry() === 'US';

export const canSeeBankFeedSample = (userId: Id): boolean =>
  !!userId && isOwner() && (isUsBankFeedBusiness() || isAuBankFeeds());

export const canLinkBank = (userId: Id): boolean => !!userId && isOwner() && bankFeedCountry() !== null;

export const canSeeBankFeedWalkthrough = (userId: Id): boolean =>
  !!userId && isOwnerOrOffice() && bankFeedCountry() !== null;
