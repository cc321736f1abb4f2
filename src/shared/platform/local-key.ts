/** Public key of the local back end. It has the form of a hosted one and opens nothing but the public reads. */
export const LOCAL_PUBLIC_KEY =
  'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJpc3MiOiJ0b3ZyZW5hLWxvY2FsIiwicm9sZSI6ImFub24iLCJpYXQiOjE3NjcyMjU' +
  '2MDAsImV4cCI6MjA4Mjc1ODQwMCwiYXVkIjoibG9jYWwtYmFjay1lbmQtIn0.Jb-OGiOT8RCNNwKbPfVZMjbHVXQuyTRlu6-pspC93PY'

/** Push application key of the local back end; nothing is sent from there. */
export const LOCAL_PUSH_KEY = 'BGdYB7XEHf4omsNLCouLRY1UpZnZLdr9U2gX4lt0N3jiHBmmo1UfXCNOdtVyFtYoWWGQ10TNvEICDohJ4LqbMRs'
