/**
 * Ends the caller's shift of the day, also one that was ended automatically. Whoever asks again gets the
 * shift as it was ended first.
 */
create function crew_clock_out(p_day date, p_at timestamptz) returns setof time_entries
  language plpgsql security definer set search_path = '' as $$
declare
  own uuid[] := array(select private.member_of());
begin
  perform private.require(cardinality(own) > 0);
  update public.time_entries
    -- A phone's clock may be behind the one that the shift began by.
    set clock_out = greatest(p_at, clock_in), auto_clock_out = false
    where user_id = auth.uid() and business_id = any (own) and scheduled_date = p_day
      and (clock_out is null or auto_clock_out);
  return query
    select * from public.time_entries
    where user_id = auth.uid() and business_id = any (own) and scheduled_date = p_day;
end $$;

/** How many requests wait for the owner's answer. */
create function hours_request_count(p_business_id uuid) returns integer
  language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require(p_business_id = any (array(select private.owner_of())));
  return (select count(*) from public.hours_requests where business_id = p_business_id and status = 'pending');
end $$;
