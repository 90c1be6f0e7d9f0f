create table user_schedules (
  user_id uuid references profiles on delete cascade deferrable,
  day_of_week integer check (day_of_week between 0 and 6), -- 0 is Sunday
  max_minutes integer,
  is_active boolean,
  start_time text,
  off_since timestamptz,
  primary key (user_id, day_of_week)
);

select private.protect('user_schedules', '{user_id, day_of_week, max_minutes, is_active, start_time}');
create policy "members read" on user_schedules for select
  using (user_id = any (array(select private.member_of())));
create policy "owner writes" on user_schedules using (user_id = any (array(select private.owner_of())));

create function private.note_day_off() returns trigger
  language plpgsql set search_path = '' as $$
begin
  new.off_since := case when new.is_active is false then
    case when old.is_active is false then old.off_since else now() end end;
  return new;
end $$;
create trigger user_schedules_off_since before insert or update on user_schedules
  for each row execute function private.note_day_off();

/**
 * Whether the owner left the visit on a day off, although they could have moved it: it was neither past nor
 * invoiced when the weekday was switched off.
 */
create function private.was_left_on_day_off(visit public.jobs) returns boolean
  language sql stable set search_path = '' as $$
  select not visit.archived and (visit.status <> 'pending' or private.is_untouched(visit)) and exists (
    select from public.user_schedules
    where user_id = visit.user_id and day_of_week = extract(dow from visit.scheduled_date) and is_active is false
      and (visit.scheduled_date < (off_since at time zone private.zone_of(user_id))::date) is not true
      and not exists (select from public.invoices
        where id in (visit.invoice_id, visit.bill_to_invoice_id) and created_at < off_since))
$$;
