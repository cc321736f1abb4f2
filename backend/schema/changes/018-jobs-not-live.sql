-- Pages follow `changed_records`. Earlier versions had the hosted service tell every change of a job, too, which takes its
-- time for nothing. They named all their tables at once; where somebody else named this one, it stays.
do $$
begin
  if exists (select from pg_publication p join pg_publication_rel job on job.prpubid = p.oid
    join pg_publication_rel other on other.prpubid = p.oid and other.xmin = job.xmin
    where pubname = 'supabase_realtime' and job.prrelid = 'public.jobs'::regclass
      and other.prrelid = 'public.bookings'::regclass)
  then
    alter publication supabase_realtime drop table public.jobs;
  end if;
end $$;
