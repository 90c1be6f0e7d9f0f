export { firstNameOf } from '../../supabase/functions/_shared/names';
