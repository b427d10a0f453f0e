import { RetinaImg, useStores } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import GithubUserStore, { type Profile, type Repository } from './github-user-store';

/** What the person beside the conversation publishes. */
export default function GithubContactCardSection() {
  const { isLoading, profile } = useStores([GithubUserStore], () => ({
    isLoading: GithubUserStore.loading(),
    profile: GithubUserStore.profileForFocusedContact(),
  }));
  return (
    <div className="sidebar-github-profile">
      <h2>GitHub</h2>
      {isLoading && <div className="pending">{localized('Loading...')}</div>}
      {!isLoading && !profile && <div className="pending">{localized('No Matching Profile')}</div>}
      {!isLoading && profile && <GithubProfile {...profile} />}
    </div>
  );
}
GithubContactCardSection.displayName = 'GithubContactCardSection';

function GithubProfile({ login, html_url, repos }: Profile) {
  return (
    <div className="profile">
      <RetinaImg
        className="logo"
        alt="github logo"
        url="quenby://github-contact-card/assets/github.png"
        mode={RetinaImg.Mode.ContentDark}
      />
      <a href={html_url}>{login}</a>
      {repos.map(repo => (
        <GithubRepo key={repo.id} {...repo} />
      ))}
    </div>
  );
}

function GithubRepo({ full_name, html_url, stargazers_count }: Repository) {
  return (
    <div className="repo">
      <a href={html_url}>{full_name}</a>
      <span className="stars">{stargazers_count}</span>
    </div>
  );
}
