export { firstNameOf, shortMemberName } from '../../supabase/functions/_shared/names';
