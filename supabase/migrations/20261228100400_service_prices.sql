/**
 * The owner gives a service another price, and those of its booked visits follow that cost the old one. Answers them.
 *
 * If the app wrote them, each series would first get one more visit at the old price (`book_next_before_change`),
 * and all later visits copy the last one.
 */
create function change_service_price(p_service_name text, p_old_price numeric, p_new_price numeric)
  returns setof jobs
  language plpgsql security definer set search_path = '' as $$
declare
  business public.profiles := private.require_owner();
begin
  return query
    update public.jobs set price = p_new_price
    where user_id = business.id and service_type = p_service_name and price = p_old_price
      and status = 'pending' and not archived and frequency is not null
    returning *;
end $$;
