-- What the server has already dealt with. These tables have no policy, so only the server reaches them.

-- The answers to requests. If an answer gets lost, the same request comes again, and gets the stored answer.
create table request_answers (
  user_id uuid references profiles on delete cascade deferrable,
  request_id uuid not null,
  kind text not null,
  request json not null,
  answer json,
  created_at timestamptz not null default now(),
  primary key (user_id, kind, request_id)
);
-- A business begins no payout while the outcome of another is unknown.
create unique index request_answers_one_open_payout on request_answers (user_id)
  where kind = 'payout' and answer is null;
select private.protect('request_answers');

-- The events from other companies' services that have been dealt with. A service may send an event again.
create table outside_events (
  provider text not null,
  event_ref text not null,
  created_at timestamptz not null default now(),
  primary key (provider, event_ref)
);
select private.protect('outside_events');

create function unseen_events(p_provider text, p_refs text[]) returns setof text
  language sql stable set search_path = '' as $$
  select ref from unnest(p_refs) ref
  where not exists (select from public.outside_events where provider = p_provider and event_ref = ref)
$$;
revoke execute on function unseen_events from public, anon, authenticated;
grant execute on function unseen_events to service_role;

-- A payout with an unknown outcome stays, as no other payout may begin until it is known.
select cron.schedule('forget-repeats', '39 15 * * *', $$
  delete from public.request_answers
    where created_at < now() - interval '90 days' and (kind <> 'payout' or answer is not null);
  delete from public.outside_events where created_at < now() - interval '90 days'
$$);
