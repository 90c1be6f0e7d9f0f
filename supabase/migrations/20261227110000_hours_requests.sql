-- What members see of their hours, what they ask to have corrected, and what the owner decides.

create function hours_lines(
  p_business_id uuid, p_start date, p_end date, p_worker_id uuid, p_after text, p_limit integer
) returns table (
  business_id uuid, worker_id uuid, target_kind text, target_id uuid, job_id uuid, scheduled_date date, label text,
  address text, start_at timestamptz, end_at timestamptz, break_minutes integer, base json, page_key text
)
  language plpgsql stable security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;

create function hours_requests(
  p_business_id uuid, p_status text, p_after uuid, p_limit integer, p_start date default null, p_end date default null
) returns setof json
  language plpgsql stable security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;

create function hours_request_current(p_business_id uuid, p_request_id uuid) returns json
  language plpgsql stable security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;

create function hours_submit(
  p_business_id uuid, p_request_id uuid, p_target_kind text, p_target_id uuid, p_day date, p_expected_base json,
  p_start_at timestamptz, p_end_at timestamptz, p_break_minutes integer, p_reason text
) returns hours_requests
  language plpgsql security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;

create function hours_withdraw(p_business_id uuid, p_request_id uuid) returns hours_requests
  language plpgsql security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;

create function hours_decide(
  p_business_id uuid, p_request_id uuid, p_decision_id uuid, p_action text, p_reason text
) returns hours_requests
  language plpgsql security definer set search_path = '' as $$
begin
  raise exception 'not built yet';
end $$;
